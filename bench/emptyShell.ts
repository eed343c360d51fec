import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { openHost } from '../shell/host/openHost.ts'

// The least that a desktop app can be: a window with a field.

const host = await openHost()
const server = createServer((_, response) => {
  response.setHeader('Content-Type', 'text/html')
  response.end('<input>')
}).listen(0, '127.0.0.1')
await once(server, 'listening')
const window = host.openWindow({
  title: 'Empty',
  width: 1280,
  height: 840,
  minWidth: 800,
  minHeight: 560,
  backgroundColor: '#1c1c1e',
  mayNavigate: () => true,
})
await window.load(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
