/*
 * Holds the imports of the TypeScript sources against the order of their folders. Specifiers are
 * read from the text and turned into paths from the checkout, and `fault` answers for a pair of
 * paths either a reason or null. The first test gathers those reasons over the real files, and the
 * last one feeds it forbidden pairs, so that a rule which no longer refuses anything is noticed.
 * The second test reduces the window's imports to pairs of subjects and strips them until only
 * those tied up with a ring are left.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join, normalize, posix, relative } from 'node:path'
import { expect, test } from 'vitest'
import { repoRoot } from '../src/filesystem/repoRoot.ts'

/** The folders of src/: each uses those of its own line and the lines above, never those below. */
const ORDER = [
  ['shared'],
  ['app', 'filesystem', 'diagnostics', 'runtime', 'settings', 'pro'],
  ['database'],
  ['audio', 'container'],
  ['takes', 'snippets'],
  ['voice-memos'],
  ['library'],
  ['analysis', 'transcription'],
  ['stems', 'grouping'],
  ['title'],
  ['apple-notes', 'sync', 'share', 'video', 'profile', 'telemetry', 'help', 'dev'],
  ['processing'],
  ['api', 'cli', 'watch'],
]

/** The window's folders, in the same way. What lies beside them may use them all. */
const WINDOW_ORDER = ['styles', 'lib', 'data', 'state', 'components/controls', 'components']

/** What the window's subjects, a folder each in components/, offer one another. The rest is their own. */
const OFFERED = [
  'dialogs/WindowDialogs.tsx',
  'dialogs/startOver.ts',
  'firstUse/ModelCards.tsx',
  'firstUse/ProfileFields.tsx',
  'firstUse/modelDownloads.ts',
  'firstUse/onboarding.ts',
  'firstUse/renderSetupPage.tsx',
  'firstUse/useOnboarding.ts',
  'help/HelpButton.tsx',
  'help/HelpColumn.tsx',
  'help/helpEditMode.ts',
  'help/helpOpen.ts',
  'notebook/memoDates.ts',
  'notebook/usePaging.ts',
  'notes/LinkedNotes.tsx',
  'notes/LyricsExportPanel.tsx',
  'notes/NotesLyricsImport.tsx',
  'notes/TextButton.tsx',
  'notes/notesImport.ts',
  'notes/sendToNotesCommand.ts',
  'player/EffectsPopover.tsx',
  'player/heldAudio.ts',
  'player/peaks.ts',
  'player/playbackPosition.ts',
  'player/recordingEffects.ts',
  'player/useReadyAudio.ts',
  'recording/MicrophoneStep.tsx',
  'recording/NewTrackDraft.tsx',
  'recording/RecordTake.tsx',
  'recording/RecordingPill.tsx',
  'recording/TakeRecorderProvider.tsx',
  'recording/draftWordsSaver.ts',
  'recording/microphone.ts',
  'recording/recordingOwner.ts',
  'sharing/NotebookPrivateLinks.tsx',
  'sharing/SharingDialogs.tsx',
  'sharing/VideoSaveStatus.tsx',
  'sharing/shareCommands.ts',
  'sharing/shareTarget.ts',
  'testers/BossNoteBarGate.tsx',
  'testers/SetupWordsProvider.tsx',
  'testers/useWordsEditor.tsx',
  'topBar/AppMenuBar.tsx',
  'topBar/ThemeButton.tsx',
  'topBar/TopBar.tsx',
  'tuner/TunerButton.tsx',
  'tuner/TunerProvider.tsx',
]

/** It chooses what fills the window, so it alone imports whole screens. */
const SCREEN_CHOOSER = 'web/src/components/MainView.tsx'

/** These alone may name the packages of the desktop shell, which start a download in plain Node. */
const SHELL_PACKAGES = /^(electron|electron-updater|@sentry\/electron)(\/|$)/
const SHELL_DOOR = /^shell\/host\/electron[^/]*\.ts$/

/**
 * Goes by text, not syntax: `from 'x'`, `import 'x'` and `import('x')` all match, type imports and
 * re-exports too, and so would one inside a comment. The first group is the opening quote, which
 * has to close it again; the second is the specifier.
 */
const SPECIFIER = /(?:\bfrom\s*|\bimport\s*\(?\s*)(['"])([^'"\n]+)\1/g

const root = repoRoot(new URL('../src/api/main.ts', import.meta.url).href)
/**
 * A higher number is further down. A folder that isn't in ORDER gets -1.
 */
const place = (folder: string) => ORDER.findIndex((line) => line.includes(folder))

const windowPlace = (file: string) => {
  // The first match counts, so `components/controls` has to stand before `components` in the list:
  // a control gets 4, the rest of components/ 5, and a file beside the folders 6.
  const at = WINDOW_ORDER.findIndex((folder) => file.startsWith(`web/src/${folder}/`))
  return at < 0 ? WINDOW_ORDER.length : at
}

/** The folder of its subject, for a file that no other subject may use. */
function subjectOf(file: string) {
  const [, inside] = file.split('web/src/components/')
  const [subject, ...path] = inside?.split('/') ?? []
  // `player/audioRegistry.ts` answers `player`, as it isn't offered. A file directly in
  // components/ has no path left after the split, and one outside it has no subject at all; both
  // answer null.
  return path.length === 0 || subject === 'controls' || OFFERED.includes(`${subject}/${path.join('/')}`)
    ? null
    : subject
}

function windowFault(file: string, imported: string) {
  if (!imported.startsWith('web/')) return null
  // Equal places pass, so files of one folder may import each other. Between subjects, which share
  // a place, the check below decides.
  if (windowPlace(imported) > windowPlace(file)) return 'it stands further down'
  const subject = subjectOf(imported)
  const isOwn = file.startsWith(`web/src/components/${subject}/`)
  return subject === null || isOwn || file === SCREEN_CHOOSER ? null : `that's for ${subject}/ alone`
}

/** A subject of the window that imports another, and where. */
type SubjectUse = readonly [user: string, used: string, where: string]

/** What is left of the uses once those that can't be part of a ring are gone. */
function usesInRing(uses: readonly SubjectUse[]): readonly SubjectUse[] {
  // A use stays only if its user is itself used and what it uses is itself a user. Of a→b, b→c,
  // c→d the first round drops both ends, the second b→c. A use that leads from one ring to another
  // stays as well.
  const left = uses.filter(
    ([user, used]) => uses.some(([other]) => other === used) && uses.some(([, other]) => other === user),
  )
  return left.length === uses.length ? uses : usesInRing(left)
}

/** What a file may not import, by the two paths from the checkout; a package is its name. */
function fault(file: string, imported: string) {
  const [top, folder = ''] = file.split('/')
  const [importedTop, importedFolder = ''] = imported.split('/')
  const isTest = /\.test\.tsx?$/.test(file)
  // Comes before the exemption for tests, so a test can't name these packages either.
  if (SHELL_PACKAGES.test(imported)) return SHELL_DOOR.test(file) ? null : 'only the shell host names it'
  if (isTest) return null
  // Stricter than the order: packages and Node's own modules are refused here too.
  if (file.startsWith('src/shared/')) {
    return imported.startsWith('src/shared/') ? null : 'shared rules import nothing but themselves'
  }
  if (top === 'web') {
    const isOutside = importedTop === 'src' && importedFolder !== 'shared'
    if (isOutside || imported.startsWith('node:')) return 'the window reaches everything else by HTTP'
    return windowFault(file, imported)
  }
  if (top === 'control-plane') {
    const isApp = ['src', 'shell', 'web'].includes(importedTop ?? '') && importedFolder !== 'shared'
    return isApp ? 'the control plane uses the shared rules alone' : null
  }
  if (top !== 'src') return null
  if (importedTop === 'shell' || importedTop === 'web') return 'src/ works without a window'
  if (importedTop !== 'src') return null
  // Folders on one line may import each other. database/ is at 2 and sync/ at 10, so sync/ may
  // import database/ but not the reverse.
  return place(importedFolder) <= place(folder) ? null : `${folder}/ stands above ${importedFolder}/`
}

const sourcesIn = (folder: string) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .map((name) => posix.join(folder, name))
    .filter((path) => /\.tsx?$/.test(path) && !path.includes('node_modules') && !path.includes('/dist/'))

function importsOf(file: string) {
  const text = readFileSync(join(root, file), 'utf8')
  return Array.from(text.matchAll(SPECIFIER), ([, , specifier = '']) => {
    if (specifier.startsWith('#shared/')) return specifier.replace('#', 'src/')
    if (!specifier.startsWith('.')) return specifier
    // The `..` takes off the file's own name: `../data/edition.ts` in `web/src/state/library.tsx`
    // becomes `web/src/data/edition.ts`.
    return relative(root, normalize(join(root, file, '..', specifier)))
  })
}

test('every folder imports only what stands above it', () => {
  const tops = readdirSync(root).filter((name) => ['src', 'web', 'shell', 'control-plane'].includes(name))
  const files = tops.flatMap(sourcesIn)
  expect(files.length).toBeGreaterThan(100)
  // An imported folder at -1 would pass for any importer, so whatever lies directly in src/ needs
  // a place in ORDER.
  const unknown = readdirSync(join(root, 'src')).filter((folder) => place(folder) < 0)
  expect(unknown).toEqual([])
  const faults = files.flatMap((file) =>
    importsOf(file).flatMap((imported) => {
      const reason = fault(file, imported)
      return reason === null ? [] : `${file} imports ${imported}: ${reason}`
    }),
  )
  expect(faults).toEqual([])
})

test('the subjects of the window import each other in no ring', () => {
  // Offered files and controls/ count here, unlike in `subjectOf`: an import that is allowed can
  // still close a ring.
  const subject = (file: string) => /^web\/src\/components\/([^/]+)\//.exec(file)?.[1]
  const sources = sourcesIn('web').filter((file) => !/\.test\.tsx?$/.test(file))
  const uses = sources.flatMap((file) =>
    importsOf(file).flatMap((imported): SubjectUse[] => {
      const [user, used] = [subject(file), subject(imported)]
      // An import within one subject would look like a ring of its own.
      return user && used && user !== used ? [[user, used, `${file} imports ${imported}`]] : []
    }),
  )
  expect(uses.length).toBeGreaterThan(100)
  expect(usesInRing(uses).map(([, , where]) => where)).toEqual([])
  // A made-up use that closes a ring, given that real imports lead from notebook/ to controls/. It
  // shows that `usesInRing` does find one.
  const back: SubjectUse = ['controls', 'notebook', 'nowhere']
  expect(usesInRing([...uses, back])).toContain(back)
})

test.each([
  ['src/database/open.ts', 'src/sync/pass.ts'],
  ['src/library/sources/deep/one.ts', 'src/api/server.ts'],
  ['src/shared/tags.ts', 'node:fs'],
  ['web/src/state/library.tsx', 'src/database/open.ts'],
  ['web/src/data/edition.ts', 'web/src/state/library.tsx'],
  ['web/src/components/notebook/RowMenu.tsx', 'web/src/components/player/audioRegistry.ts'],
  ['web/src/components/AppShell.tsx', 'web/src/components/notebook/NotebookView.tsx'],
  ['shell/main.ts', 'electron'],
])('%s may not import %s', (file, imported) => {
  // Only the two strings are judged, so these files needn't exist.
  expect(fault(file, imported)).not.toBeNull()
})
