import { startApiServer } from '../src/api/server.ts'

// Run as a process of its own: the home folder is fixed when a process first asks for it.
await startApiServer(0)
