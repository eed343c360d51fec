import { register } from 'node:module'
import { isMainThread } from 'node:worker_threads'

// A thread that a test starts runs the sources, too. The tests themselves are compiled by their runner.
if (!isMainThread) register('./sourceHooks.js', import.meta.url)
