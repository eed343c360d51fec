/*
 * Measures how well refrains would serve as titles for the transcripts already stored. The command
 * reads the chosen rows from the index, `scan` turns each into a result with its confidence and
 * local title, and the results are counted and printed as text or as one JSON object. The saved
 * title is carried along unchanged so that it can be compared with the local one.
 */
import { withIndex } from '../database/withIndex.ts'
import { listTitledWords, type TitledWords } from '../database/wordsWithTitles.ts'
import { analyzeTranscriptRepetition, type RefrainAnalysis } from '../title/refrain.ts'
import { refrainToTitle } from '../title/refrainTitle.ts'
import { readLeniently } from './readLeniently.ts'

interface RefrainScanResult
  extends Pick<TitledWords, 'sourceId' | 'speechKind' | 'savedTitle' | 'savedProvider'> {
  confidence: RefrainAnalysis['confidence']
  /**
   * This and the two numbers below are null when the transcript has no likely refrain.
   */
  localTitle: string | null
  score: number | null
  recurrenceGroups: number | null
}

/**
 * Each flag is nine characters wide, so the columns after it begin at the same place.
 */
const FLAGS = { high: 'SKIP NET ', medium: '  medium ', low: '  low    ' }

function scan({
  sourceId,
  text,
  segments,
  speechKind,
  savedTitle,
  savedProvider,
}: TitledWords): RefrainScanResult {
  const { confidence, likelyRefrain } = analyzeTranscriptRepetition({ text, segments, speechKind })
  return {
    sourceId,
    speechKind,
    confidence,
    localTitle: likelyRefrain && refrainToTitle(likelyRefrain),
    savedTitle,
    savedProvider,
    score: likelyRefrain?.score ?? null,
    recurrenceGroups: likelyRefrain?.recurrenceGroups ?? null,
  }
}

function line({
  confidence,
  localTitle,
  savedTitle,
  savedProvider,
  score,
  recurrenceGroups,
}: RefrainScanResult) {
  const local = localTitle === null ? '(none)' : localTitle
  // The score and the groups come from the same refrain, so a null score means that there is no
  // evidence to show at all.
  const evidence = score === null ? '' : `  [score=${score.toFixed(2)} groups=${recurrenceGroups}]`
  return `${FLAGS[confidence]} local="${local}"  saved="${savedTitle ?? ''}" (${savedProvider ?? 'n/a'})${evidence}`
}

/** How many of the stored transcripts could be named by their refrain alone. It writes nothing. */
export async function runRefrainScanCommand(args: string[]) {
  const { value = 'lyrics', switches } = readLeniently(args, '--kind')
  // Null stands for every kind. `--all` wins over `--kind`, and with neither the scan covers
  // lyrics.
  const kind = switches.has('--all') ? null : value
  // The rows are fetched inside the callback, and the analysis runs on them after it has returned.
  const results = withIndex((index) => listTitledWords(index, kind)).map(scan)
  const count = (confidence: RefrainScanResult['confidence']) =>
    results.filter((result) => result.confidence === confidence).length
  const [high, medium, low] = [count('high'), count('medium'), count('low')]
  const scanned = results.length
  // With nothing scanned this stays 0, where the division 0 / 0 would give NaN. With 1 high of 2
  // it is 0.5, printed as 50%.
  const networkSkipRate = scanned && high / scanned
  // JSON output ends the command here, so no line of text is mixed in and the whole output can be
  // parsed.
  if (switches.has('--json')) {
    const report = { scanned, scope: kind ?? 'all', high, medium, low, networkSkipRate, results }
    return console.log(JSON.stringify(report, null, 2))
  }
  const scope = kind === null ? 'all ready transcripts' : `speech_kind='${kind}'`
  const share = Math.round(networkSkipRate * 100)
  console.log(`Refrain scan over ${scope}: ${scanned} transcript(s)\n`)
  for (const result of results) console.log(line(result))
  console.log(`\nhigh=${high} (${share}% would skip the network)  medium=${medium}  low=${low}`)
}
