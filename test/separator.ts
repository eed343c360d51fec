import { rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { ffmpegBin } from '../src/runtime/binaries.ts'
import { separatorModelPath } from '../src/runtime/separatorModel.ts'
import { makeCommand } from './standIns.ts'

/** As unsure as the real one at both ends of what it hears. */
const UNSURE_ENDS = 'afade=d=0.3,areverse,afade=d=0.3,areverse'

/**
 * Gives this test's Mac a stem separator and its weights. Every stem is the whole sound, faded at both ends; `first` is a
 * shell line to run before.
 */
export function useSeparator(first = '') {
  const weights = separatorModelPath()
  const path = makeCommand(
    dirname(weights),
    'demucs',
    `[ -s "$1" ] && [ "$#$OMP_NUM_THREADS" = "4$4" ] || { echo "called with $*" >&2; exit 2; }
${first}
'${ffmpegBin()}' -v error -i "$2" -af ${UNSURE_ENDS} -c:a pcm_f32le "$3target_3_vocals.wav" || exit
for stem in 0_drums 1_bass 2_other; do cp "$3target_3_vocals.wav" "$3target_$stem.wav"; done`,
  )
  writeFileSync(weights, 'weights')
  vi.stubEnv('DEMUCS_BIN', path)
  onTestFinished(() => {
    vi.stubEnv('DEMUCS_BIN', undefined)
    rmSync(path)
    rmSync(weights)
  })
}
