import type { Route } from './route.ts'
import { analyzeRoutes } from './routes/analyze.ts'
import { appRoutes } from './routes/app.ts'
import { appleNotesRoutes } from './routes/appleNotes.ts'
import { appleNotesLibraryRoutes } from './routes/appleNotesLibrary.ts'
import { clipRoutes } from './routes/clips.ts'
import { containerSyncRoutes } from './routes/containerSync.ts'
import { devRoutes } from './routes/dev.ts'
import { devBuildRoutes } from './routes/devBuild.ts'
import { devHelpPublishRoutes } from './routes/devHelpPublish.ts'
import { devSetupWordsRoutes } from './routes/devSetupWords.ts'
import { editRoutes } from './routes/edits.ts'
import { groupRoutes } from './routes/groups.ts'
import { helpRoutes } from './routes/help.ts'
import { libraryRoutes } from './routes/library.ts'
import { lifecycleRoutes } from './routes/lifecycle.ts'
import { microphoneRoutes } from './routes/microphone.ts'
import { modelRoutes } from './routes/models.ts'
import { notesExportRoutes } from './routes/notesExport.ts'
import { notesImportRoutes } from './routes/notesImport.ts'
import { privateLinkRoutes } from './routes/privateLinks.ts'
import { processingRoutes } from './routes/processing.ts'
import { profileRoutes } from './routes/profile.ts'
import { recordingEffectRoutes } from './routes/recordingEffects.ts'
import { savedTextRoutes } from './routes/savedTexts.ts'
import { saveRoutes } from './routes/saves.ts'
import { settingsRoutes } from './routes/settings.ts'
import { setupRoutes } from './routes/setup.ts'
import { shareRoutes } from './routes/share.ts'
import { snapshotRoutes } from './routes/snapshots.ts'
import { systemRoutes } from './routes/system.ts'
import { takeRoutes } from './routes/takes.ts'
import { titleSyncRoutes } from './routes/titleSync.ts'
import { voiceRoutes } from './routes/voice.ts'

/** In the order in which they are tried. */
export const ROUTES: readonly Route[] = [
  ...systemRoutes,
  ...appRoutes,
  ...helpRoutes,
  ...devRoutes,
  ...devHelpPublishRoutes,
  ...devSetupWordsRoutes,
  ...devBuildRoutes,
  ...microphoneRoutes,
  ...settingsRoutes,
  ...setupRoutes,
  ...profileRoutes,
  ...snapshotRoutes,
  ...appleNotesRoutes,
  ...appleNotesLibraryRoutes,
  ...notesExportRoutes,
  ...notesImportRoutes,
  ...containerSyncRoutes,
  ...voiceRoutes,
  ...groupRoutes,
  ...lifecycleRoutes,
  ...editRoutes,
  ...savedTextRoutes,
  ...titleSyncRoutes,
  ...recordingEffectRoutes,
  ...clipRoutes,
  ...takeRoutes,
  ...shareRoutes,
  ...saveRoutes,
  ...privateLinkRoutes,
  ...processingRoutes,
  ...analyzeRoutes,
  ...modelRoutes,
  ...libraryRoutes,
]
