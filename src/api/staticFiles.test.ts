import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { makeTempFolder, removeFolder } from '../filesystem/tempFolder.ts'
import { sendText } from './replies.ts'
import { tryServeStatic } from './staticFiles.ts'

async function servePage() {
  const home = makeTempFolder('pellucrane-page-')
  const page = join(home, 'page')
  mkdirSync(join(page, 'assets'), { recursive: true })
  writeFileSync(join(home, 'secret.js'), 'secret')
  writeFileSync(join(page, 'assets', 'Main File.JS'), 'run()')
  const server = createServer((request, response) => {
    if (!tryServeStatic(response, request.url ?? '', page)) sendText(response, 404, 'declined')
  })
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve)
  })
  onTestFinished(() => {
    server.close()
    server.closeAllConnections()
    removeFolder(home)
  })
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ask = async (path: string, method = 'GET') => {
    const reply = await fetch(`${origin}${path}`, { method })
    const header = (name: string) => reply.headers.get(name)
    return [reply.status, header('content-type'), header('cache-control'), await reply.text()]
  }
  return { page, origin, ask }
}

test('the page has its files, and answers for every screen', async () => {
  const { page, origin, ask } = await servePage()
  expect(await ask('/')).toEqual([404, 'text/plain; charset=utf-8', null, 'declined'])

  writeFileSync(join(page, 'index.html'), '<!doctype html>')
  const whole = [200, 'text/html; charset=utf-8', 'no-store', '<!doctype html>']
  const screens = ['/', '/library/2026', '/assets', '/%00', `/${'a'.repeat(300)}`]
  const ways = ['/..%2fsecret.js', '/%2e%2e%2f%2e%2e%2fsecret.js', '/assets/..%2f..%2f..%2fsecret.js']
  for (const path of [...screens, ...ways]) expect(await ask(path), path).toEqual(whole)

  const { headers } = await fetch(`${origin}/library`)
  expect(headers.get('content-security-policy')).toBe("frame-ancestors 'none'")

  const script = [200, 'text/javascript; charset=utf-8', 'private, max-age=3600']
  expect(await ask('/assets/Main%20File.JS')).toEqual([...script, 'run()'])
  expect(await ask('/assets/Main%20File.JS', 'HEAD')).toEqual([...script, ''])
})
