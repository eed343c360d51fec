import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { appVersion, readBuildInfo } from '../app/buildInfo.ts'
import { logger } from '../diagnostics/logger.ts'
import { jsonText, readJsonFile, replaceFile, replaceJsonFile } from '../filesystem/jsonFile.ts'
import type { WordFileName } from '../filesystem/wordFiles.ts'
import { errorMessage } from '../shared/errorMessage.ts'
import { isRecord } from '../shared/isRecord.ts'
import { type CarryPlan, type EditedWords, planCarry, wordsDigest } from './carryPlan.ts'

// In a packaged app the words are edited in a copy of those that the build shipped with. A newer build starts a copy of
// its own, takes the edits over, and keeps the old copy whole.

export interface CopyOptions {
  dir: string
  shippedFile: string
  /** Names the running build. */
  base: string
}

const BASE_FILE = 'base.json'
const SHIPPED_FILE = 'shipped.json'
const CARRY_FILE = 'carried.json'

const copyPath = (dir: string, name: WordFileName) => join(dir, `${name}.json`)

/** Names this build. Edits are begun on one, and published for its version. */
export const buildBase = () => `${appVersion()}+${readBuildInfo().commit ?? 'unknown'}`

/** Names the build on which the edits in a folder were begun. */
export function editsBase<Fallback>(dir: string, fallback: Fallback) {
  const record = readJsonFile(join(dir, BASE_FILE))
  return isRecord(record) && typeof record.base === 'string' && record.base ? record.base : fallback
}

/** The digests of what an earlier build shipped, if they're known. */
function shippedBy(dir: string, base: string, partsName: string) {
  const record = readJsonFile(join(dir, SHIPPED_FILE))
  if (!isRecord(record) || record.base !== base || !isRecord(record[partsName])) return null
  return new Map(Object.entries(record[partsName]))
}

/** Never fails: whatever can't be carried stays in the copy that is set aside. */
function carryFrom<Words, Part>(
  words: EditedWords<Words, Part>,
  dir: string,
  from: string | null,
  shipped: Words,
): CarryPlan<Part> {
  const carryNothing = (why: string) => {
    logger.warn(`${words.name}_edits.not_carried`, { from: from ?? 'unknown', why })
    return { carried: [], flagged: [] }
  }
  try {
    const shippedThen = from === null ? null : shippedBy(dir, from, `${words.part}s`)
    if (!shippedThen) return carryNothing('unknown_build')
    const copy: Words = JSON.parse(readFileSync(copyPath(dir, words.name), 'utf8'))
    return planCarry(words, copy, shipped, shippedThen)
  } catch (error) {
    return carryNothing(errorMessage(error))
  }
}

/** Two builds may take turns, so the name may be taken; the earlier copy stays too. */
function keepAside(copy: string, from: string | null) {
  const stem = copy.replace(/json$/, (from ?? 'unknown').replace(/[^\w.+-]/g, '_'))
  let path = `${stem}.json`
  for (let n = 2; existsSync(path); n++) path = `${stem}.${n}.json`
  replaceFile(path, readFileSync(copy))
}

function reportCarry<Part>(
  { name, part }: Pick<EditedWords<unknown, Part>, 'name' | 'part'>,
  { carried, flagged }: CarryPlan<Part>,
  from: string | null,
  { dir, base }: CopyOptions,
) {
  replaceJsonFile(join(dir, CARRY_FILE), {
    from,
    to: base,
    carried: carried.map(({ address }) => address),
    flagged: flagged.map(({ address, ...flag }) => ({ [part]: address, ...flag })),
  })
  const builds = { from: from ?? 'unknown', to: base }
  for (const { address } of carried) logger.info(`${name}_edits.carried`, { [part]: address, ...builds })
  for (const { address, reason } of flagged) {
    logger.warn(`${name}_edits.flagged`, { [part]: address, reason, ...builds })
  }
}

/**
 * The path of this build's copy, made when it's first asked for. The build is noted last, so that after a crash halfway
 * the next request does it all again, from the old copy or from one that has the edits already.
 */
export function editedCopy<Words, Part>(words: EditedWords<Words, Part>, options: CopyOptions) {
  const { dir, shippedFile, base } = options
  const copy = copyPath(dir, words.name)
  const from = editsBase(dir, null)
  const hasCopy = existsSync(copy)
  if (!hasCopy || from !== base) {
    const text = readFileSync(shippedFile, 'utf8')
    const shipped: Words = JSON.parse(text)
    if (hasCopy) {
      const plan = carryFrom(words, dir, from, shipped)
      const edits = [...plan.carried, ...plan.flagged.filter(({ reason }) => reason === 'changed')]
      for (const { address, edited } of edits) words.put(shipped, address, edited)
      keepAside(copy, from)
      replaceFile(copy, edits.length ? jsonText(shipped) : text)
      reportCarry(words, plan, from, options)
    } else {
      replaceFile(copy, text)
    }
    replaceJsonFile(join(dir, BASE_FILE), { base })
  }
  noteShipped(words, options)
  return copy
}

/** For the next build, which can't tell by itself what this one shipped. */
function noteShipped<Words, Part>(
  { part, parts }: EditedWords<Words, Part>,
  { dir, shippedFile, base }: CopyOptions,
) {
  const path = join(dir, SHIPPED_FILE)
  const record = readJsonFile(path)
  if (isRecord(record) && record.base === base) return
  const shipped: Words = JSON.parse(readFileSync(shippedFile, 'utf8'))
  const digests = parts(shipped).map(([address, value]) => [address, wordsDigest(value)])
  replaceJsonFile(path, { base, [`${part}s`]: Object.fromEntries(digests) })
}
