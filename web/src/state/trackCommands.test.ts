import { expect, test } from 'vitest'
import type { UiRecording } from '../data/types.ts'
import { library } from '../testing/library.ts'
import { recording } from '../testing/recordings.ts'
import type { LibraryAction } from './libraryState.ts'
import { hold, keep } from './trackCommands.ts'

const sorts = (triage: string) => ({ type: 'SET_TRIAGE', id: 'A', triage })
const HEARD = { type: 'MARK_REVIEWED', id: 'A', reviewed: true }

test.each<[string, typeof keep, Partial<UiRecording>, unknown[]]>([
  ['Keep', keep, {}, [sorts('keepers'), HEARD]],
  ['Keep on a kept track', keep, { tags: ['keepers'] }, [sorts('backlog')]],
  ['Keep on a held one', keep, { tags: ['Hold'] }, [sorts('keepers'), HEARD]],
  ['Hold on a kept one', hold, { tags: ['Keepers'] }, [sorts('hold'), HEARD]],
  ['Hold on a held one', hold, { tags: ['Hold'] }, [sorts('backlog')]],
  [
    'Keep on one that was kept before it was archived',
    keep,
    { tags: ['Keepers'], trashed: true },
    [sorts('keepers'), HEARD],
  ],
])('%s', (_what, command, known, actions) => {
  const done: LibraryAction[] = []
  const state = library([recording('A', known)])
  const nothing = async () => {}
  const store = { state, dispatch: (action: LibraryAction) => done.push(action) }
  command.run({ ...store, refresh: nothing, editsSaved: nothing }, ['A'])
  expect(done).toEqual(actions)
})
