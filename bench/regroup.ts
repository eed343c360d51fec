import { monitorEventLoopDelay } from 'node:perf_hooks'
import { runRefreshSuggestedGroupsForLibrary } from '../src/grouping/refreshLibrary.ts'

// Run by itself, since where the library lies is fixed for a process. The times in milliseconds are the last line.
const delay = monitorEventLoopDelay({ resolution: 1 })
delay.enable()
const started = performance.now()
const result = await runRefreshSuggestedGroupsForLibrary()
const all = performance.now() - started
delay.disable()
if (!result?.created) throw new Error('Nothing was grouped')
console.log(JSON.stringify({ all, stall: delay.max / 1e6 }))
