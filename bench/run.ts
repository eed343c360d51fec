import { readdirSync } from 'node:fs'

export interface Bench {
  name: string
  /** What `ours` is compared with, measured in the same run. */
  limitName: string
  /** The most that `ours` may take, as a multiple of the limit. */
  aim: number
  /** Of both figures; milliseconds unless given. */
  unit?: string
  run: () => Promise<{ ours: number; limit: number }>
}

const wanted = process.argv[2] ?? ''
const files = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.bench.js'))
const modules: { default: Bench[] }[] = await Promise.all(files.map((name) => import(`./${name}`)))
const benches = modules.flatMap((module) => module.default).filter(({ name }) => name.includes(wanted))
if (benches.length === 0) {
  console.error(`No bench has "${wanted}" in its name.`)
  process.exitCode = 1
}

for (const { name, limitName, aim, unit = 'ms', run } of benches) {
  const { ours, limit } = await run()
  const ratio = ours / limit
  const figure = (value: number) => `${value.toPrecision(3)} ${unit}`
  console.log(`${ratio > aim ? 'TOO MUCH' : 'ok'}  ${name}: ${figure(ours)}
    ${ratio.toFixed(2)} times ${limitName} (${figure(limit)}); the aim is ${aim}`)
}
