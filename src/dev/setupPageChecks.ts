/*
 * Checks an edited setup page against the one that shipped and answers the first thing wrong as a
 * message, or null. The welcome page must keep its placeholders, the models page its fixed places,
 * and a step page the markers and fences that the caller names. Each runs small checks in order
 * and stops at the first message, so a later check may count on what the earlier ones have
 * settled.
 */
import { linesOf } from '../shared/linesOf.ts'
import {
  CLOSE,
  LINK,
  MARKER,
  OPEN_ANY,
  parseWelcomePage,
  type SetupPageBlock,
  type SetupPagePlaces,
} from '../shared/setupPage.ts'
import {
  lengthProblem,
  linksAndMarksProblem,
  placeholdersIn,
  placeholdersProblem,
} from './setupTextChecks.ts'

// An edited page must keep a place for each of its controls and states, or setup can't go on from it.

const PAGE_MAX_CHARS = 8000

const MODELS_PAGE_MARKERS = ['models', 'reports', 'usage']
/** The one whose control takes its label from the page. */
const MODELS_PAGE_LABELLED = 'usage'

const placeOf = (name: string) => `[[${name}]]`
const openingOf = (name: string) => `:::${name}`
const isFenceLine = (line: string) => line.startsWith(':::')
const quoted = (line: string) => `"${line.trim()}"`

function firstProblem<Item>(items: readonly Item[], problemOf: (item: Item) => string | null) {
  for (const item of items) {
    const problem = problemOf(item)
    if (problem) return problem
  }
  return null
}

/**
 * A title of spaces alone counts as empty.
 */
function startProblem(text: string) {
  const tooLong = lengthProblem(text, PAGE_MAX_CHARS)
  if (tooLong) return tooLong
  return linesOf(text)[0]?.trim() ? null : 'The first line is the page’s title, and it’s empty'
}

/** The first line is the title, where no control is shown; one there is still one too many. */
function timesProblem(
  name: string,
  lines: readonly string[],
  isPlace: (line: string) => boolean,
  where = 'at the start of a line',
) {
  // A place on the title alone gives 0, told as “no times”; one on the title and one below give 2.
  const isShown = lines.slice(1).some(isPlace)
  const times = isShown ? lines.filter(isPlace).length : 0
  return times === 1 ? null : `Keep ${placeOf(name)} once, ${where} (it’s there ${times || 'no'} times)`
}

/**
 * Without this the `[[name]]` of a control would be taken for a link or a loose bracket in
 * linksAndMarksProblem. A line that isn't a marker stays as it is.
 */
const withoutMarkers = (text: string) => linesOf(text).map((line) => MARKER.exec(line)?.[2] ?? line)

/**
 * Compares sets, so a known placeholder may be repeated; placeholdersProblem, which compares whole
 * sorted lists, wouldn't allow that.
 */
function unknownPlaceholdersProblem(shipped: string, text: string) {
  const known = new Set(placeholdersIn(shipped))
  const unknown = new Set(placeholdersIn(text).filter((placeholder) => !known.has(placeholder)))
  if (!unknown.size) return null
  if (!known.size) return 'This page can’t have {placeholders}'
  return `There’s no ${[...unknown].join(' ')} on this page: use ${[...known].join(' ')}`
}

/**
 * Walks the fence lines from top to bottom with at most one block open. Each name in `fences` must
 * be opened exactly once, in whatever order; with an empty list no line may start with `:::`, not
 * even the title.
 */
function fencesProblem(text: string, fences: readonly string[]) {
  const lines = linesOf(text)
  if (!fences.length) {
    return lines.some(isFenceLine) ? 'This page has no ::: blocks: take out the ::: lines' : null
  }
  const openings = fences.map(openingOf)
  const opened: string[] = []
  let open: string | null = null
  for (const line of lines.slice(1).filter(isFenceLine)) {
    if (CLOSE.test(line)) {
      if (open === null) return `A ::: closes nothing (is its ${openings.join(' or ')} line missing?)`
      open = null
      continue
    }
    const name = OPEN_ANY.exec(line)?.[1]
    if (name === undefined || !fences.includes(name)) {
      return `${quoted(line)} isn’t a fence here: use ${openings.join(', ')} or :::`
    }
    // With fences a and b, the lines `:::a` and `:::b` stop here, since a is still open when b
    // begins.
    if (open !== null) return `${openingOf(name)} is inside ${openingOf(open)}; close it with ::: first`
    open = name
    opened.push(name)
  }
  if (open !== null) return `${openingOf(open)} isn’t closed with :::`
  return firstProblem(fences, (fence) => {
    const times = opened.filter((name) => name === fence).length
    return times === 1 ? null : `The page needs one ${openingOf(fence)} … ::: block (it has ${times})`
  })
}

const isControl = (block: SetupPageBlock) => block.kind === 'marker'

/** Between a fence's lines a control would be missing in every other state. */
function fencedPlaceProblem(text: string) {
  const fenced = parseWelcomePage(text).blocks.flatMap((block) =>
    block.kind === 'fenced' ? block.blocks : [],
  )
  const control = fenced.find(isControl)
  return control ? `Keep ${placeOf(control.name)} outside the ::: blocks` : null
}

/**
 * A control that the page lacks, or that has no lines of its own, counts 0.
 */
function countLinksOf(name: string, text: string) {
  const control = parseWelcomePage(text)
    .blocks.filter(isControl)
    .find((block) => block.name === name)
  return control?.lines?.join('\n').match(LINK)?.length ?? 0
}

/** Only the control whose words have them knows where they lead. */
function movedLinksProblem(shipped: string, text: string, markers: readonly string[]) {
  // The total number of links was compared before, so a link that moved leaves its old control
  // with fewer. If the counts go from 1 and 0 to 0 and 1, the first control is named.
  const left = markers.find((name) => countLinksOf(name, text) < countLinksOf(name, shipped))
  return left === undefined ? null : `Keep the links in the words right after ${placeOf(left)}`
}

export function welcomePageProblem(shipped: string, text: string) {
  const problem = startProblem(text) ?? fencesProblem(text, [])
  if (problem) return problem
  // The shipped page is the measure for the rest, so it must pass the same fence check first.
  const unexpected = fencesProblem(shipped, [])
  if (unexpected) return `The build’s page is not as expected (${unexpected})`
  const missing = new Set(placeholdersIn(shipped).filter((placeholder) => !text.includes(placeholder)))
  return (
    unknownPlaceholdersProblem(shipped, text) ??
    (missing.size ? `Keep ${[...missing].join(' ')} on this page` : null) ??
    linksAndMarksProblem(linesOf(shipped), linesOf(text))
  )
}

/**
 * A place fills its line, except that the labelled one may be followed by a space and its label.
 */
const isModelsPlace = (line: string, name: string) =>
  line.trim() === placeOf(name) || (name === MODELS_PAGE_LABELLED && line.startsWith(`${placeOf(name)} `))

function strayModelsPlaceProblem(line: string) {
  // The last `[[` stands at 0 only if it's the only one and starts the line. In `[[usage]] see
  // [[models]]` it stands at 14, so the line is refused.
  const at = line.lastIndexOf('[[')
  if (at < 0 || (at === 0 && MODELS_PAGE_MARKERS.some((name) => isModelsPlace(line, name)))) return null
  const places = MODELS_PAGE_MARKERS.map(placeOf).join(' or ')
  return `${quoted(line)} isn’t a place for a control: use ${places}, each at the start of a line`
}

export function modelsPageProblem(shipped: string, text: string) {
  const start = startProblem(text)
  if (start) return start
  const lines = linesOf(text)
  if (lines.some(isFenceLine)) return 'This page has no offers: take out the ::: lines'
  // Only places that the shipped page has are asked for.
  const needed = MODELS_PAGE_MARKERS.filter((name) =>
    linesOf(shipped).some((line) => isModelsPlace(line, name)),
  )
  return (
    firstProblem(needed, (name) => {
      // Undefined lets timesProblem use its default wording, as a label may follow this one.
      const where = name === MODELS_PAGE_LABELLED ? undefined : 'on a line of its own'
      return timesProblem(name, lines, (line) => isModelsPlace(line, name), where)
    }) ??
    firstProblem(lines, strayModelsPlaceProblem) ??
    placeholdersProblem(shipped, text) ??
    linksAndMarksProblem(withoutMarkers(shipped), withoutMarkers(text))
  )
}

function strayPlaceProblem(line: string, markers: readonly string[]) {
  const places = markers.map(placeOf).join(' ')
  // Without a marker at the start, `lead` is empty and the whole line is searched below.
  const [lead = '', name] = /^\[\[([^\]]*)\]\]/.exec(line) ?? []
  if (name !== undefined && !markers.includes(name)) {
    return `${lead} isn’t a place for a control on this page: use ${places}`
  }
  // For `[[a]] text [[b]]` with both names known, `lead` is `[[a]]`; what follows still holds
  // `[[`, so the line is refused.
  if (!/\[\[|\]\]/.test(line.slice(lead.length))) return null
  return `${quoted(line)}: a control’s [[marker]] goes at the start of its line (${places})`
}

/**
 * The order matters: places are looked for inside fences once the fences are known to be closed,
 * and movedLinksProblem comes last because it relies on an unchanged number of links.
 */
export function stepPageProblem(shipped: string, text: string, { markers, fences }: SetupPagePlaces) {
  const lines = linesOf(text)
  return (
    startProblem(text) ??
    firstProblem(lines.slice(1), (line) => strayPlaceProblem(line, markers)) ??
    firstProblem(markers, (name) => timesProblem(name, lines, (line) => line.startsWith(placeOf(name)))) ??
    fencesProblem(text, fences) ??
    fencedPlaceProblem(text) ??
    unknownPlaceholdersProblem(shipped, text) ??
    linksAndMarksProblem(withoutMarkers(shipped), withoutMarkers(text)) ??
    movedLinksProblem(shipped, text, markers)
  )
}
