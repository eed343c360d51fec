/*
 * Makes the audio files a library draws on, numbered from 0, and tells how long each is and what
 * is said in it. makeSounds starts them in groups; each makeSound takes its role and song from its
 * index, builds the samples, and saves them through recordInRoom and writeMemoFile. One random
 * stream per index feeds all of that, so neighbours running at once don't disturb each other's
 * numbers.
 */
import { join } from 'node:path'
import { DOZEN, songOf } from './dozen.ts'
import { embedTranscript, recordInRoom, writeMemoFile } from './memoFile.ts'
import { between, cycle, pick, seededRandom } from './random.ts'
import { SPOKEN_REMARKS } from './songs.ts'
import { hum, pluck, SAMPLE_RATE, samplesIn, street } from './sounds.ts'
import { speak } from './speech.ts'

export interface MemoSound {
  file: string
  seconds: number
  spokenText: string | null
}

async function makeSound(folder: string, index: number, seed: number): Promise<MemoSound> {
  const random = seededRandom(seed, index)
  const role = cycle(DOZEN, index)
  const song = songOf(index)
  const file = join(folder, `${index}.${role.format}`)
  // The length it reports counts the quiet on both sides: 10 seconds of sound with 0.5 of quiet
  // make 11.
  const save = async (sound: Float32Array, peak: number, quietSeconds: number, spokenText: string | null) => {
    const pcm = recordInRoom(sound, peak, quietSeconds, random)
    await writeMemoFile(file, pcm, role.format)
    return { file, seconds: pcm.length / SAMPLE_RATE, spokenText }
  }
  // Both are drawn before the switch, whatever the kind. Another order of draws gives other sounds
  // for the same seed.
  const quiet = between(random, 0.4, 1.3)
  const peak = between(random, 0.3, 0.7)
  switch (role.kind) {
    case 'spoken': {
      const lines = [pick(random, SPOKEN_REMARKS), ...song.lines]
      const { sound, words } = await speak(lines, random)
      const saved = await save(sound, peak, quiet, lines.join(' '))
      // Only after save, since it rewrites the finished file. The words' times count from the
      // start of the speech, so the quiet before it is added.
      if (role.transcript) embedTranscript(file, words, quiet, role.transcript)
      return saved
    }
    case 'hummed':
      return save(hum(song, pick(random, [2, 2, 4]), random), peak * 0.7, quiet, null)
    case 'plucked':
      return save(pluck(song, pick(random, [1, 2, 5]), random), peak, quiet, null)
    case 'noise':
      return save(street(between(random, 6, 15), random), 0.1, 0, null)
    case 'silent':
      // All zeros at peak 0, which leaves the room tone alone.
      return save(new Float32Array(samplesIn(between(random, 3, 10))), 0, 0, null)
  }
}

/** A dozen at a time keeps all cores busy without a crowd of processes. */
export async function makeSounds(folder: string, count: number, seed: number) {
  const sounds: MemoSound[] = []
  while (sounds.length < count) {
    const made = sounds.length
    // A count of 15 gives a group of 12, then one of 3.
    const next = Array.from({ length: Math.min(DOZEN.length, count - made) }, (_, index) =>
      makeSound(folder, made + index, seed),
    )
    // All must have ended before a failure is told, or they go on writing into a folder that is being removed.
    for (const result of await Promise.allSettled(next)) {
      if (result.status === 'rejected') throw result.reason
      sounds.push(result.value)
    }
  }
  return sounds
}
