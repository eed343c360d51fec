/*
 * Checks that the server comes back on its saved port, and what happens when that port is taken or
 * makes no sense. Each test has a data folder of its own, and its ports are really bound on this
 * machine.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { expect, onTestFinished, test } from 'vitest'
import { currentProduct } from '../src/app/product.ts'
import { makeTempFolder, removeFolder } from '../src/filesystem/tempFolder.ts'
import { apiPortFile, readSavedApiPort, saveApiPort, startApiOnStablePort } from './apiPort.ts'

/** Below those that systems lend to connections. */
const ownPort = 20_000 + (process.pid % 10_000)

function makeDataFolder() {
  const folder = makeTempFolder('pellucrane-test-')
  onTestFinished(() => removeFolder(folder))
  return folder
}

async function start(folder: string) {
  const { port, close } = await startApiOnStablePort(folder, {})
  // Closed at once, so that the next start can have the same port; the saved file stays behind.
  await close()
  return port
}

/** As another program does. Whoever has the port already serves the test as well. */
async function take(port: number) {
  const server = createServer().listen(port, '127.0.0.1')
  onTestFinished(() => void server.close())
  await new Promise((resolve) => server.once('listening', resolve).once('error', resolve))
}

test('the page keeps its address from start to start, and gets another only when that is taken', async () => {
  const folder = makeDataFolder()
  saveApiPort(folder, ownPort)
  expect([await start(folder), await start(folder)]).toEqual([ownPort, ownPort])
  await take(ownPort)
  await take(currentProduct().apiPort)
  // The saved port and the product's own are both taken now, which leaves 0, where the system
  // picks one. The port it picked must be saved, not the 0.
  const port = await start(folder)
  expect([ownPort, currentProduct().apiPort, 0]).not.toContain(port)
  expect(readFileSync(apiPortFile(folder), 'utf8')).toBe(`{"port":${port}}`)
})

// The first three parse but hold no positive number; the last isn't whole JSON.
test.each(['{"port":0}', '{"port":-1}', '{"port":"8787"}', '{"port":'])('%s names no port', (text) => {
  const folder = makeDataFolder()
  writeFileSync(apiPortFile(folder), text)
  expect(readSavedApiPort(folder)).toBeNull()
})

test('a port that no system has does not keep the app from starting', async () => {
  const folder = makeDataFolder()
  // It's a positive number, so it is read back and tried, but ports end at 65535. The start goes
  // on to the next one and saves that over it.
  saveApiPort(folder, 1e9)
  const port = await start(folder)
  expect(readSavedApiPort(folder)).toBe(port)
})
