/*
 * Draws a card for each of the two models, whose look follows from whether it is ready, how far
 * its download is and why that stopped. The downloads are passed in and keep their own state; a
 * card only calls start and remove. The same list serves the models step, where models can be
 * removed, and the panel that waits for them at the end of setup.
 */
import { Check, Download } from 'lucide-react'
import { useId } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { ApiModel } from '#shared/models.ts'
import { modelSizeLabel } from '../../data/byteLabels.ts'
import { type ForModels, MODEL_WORDS, setupModels } from '../../state/firstUse.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { Button } from '../controls/Button.tsx'
import { ProgressBar } from '../controls/ProgressBar.tsx'
import { Spinner } from '../controls/Spinner.tsx'
import type { ModelDownload, ModelDownloads } from './modelDownloads.ts'
import type { SetupStepData } from './setupStepData.ts'

interface ModelCardProps {
  label: string
  what: string
  /** Absent until the settings name it. */
  model: ApiModel | undefined
  ready: boolean
  download: ModelDownload
  /** Absent where models are only waited for. */
  onRemove: (() => void) | undefined
}

function ModelCard({ label, what, model, ready, download, onRemove }: ModelCardProps) {
  const id = useId()
  const text = useSetupText()
  // The reason in stopped does double duty: its presence turns "download" into "resume", and its
  // value is the key of the words shown under the card.
  const { percent, stopped, removing } = download
  // Compared with null because 0 is a running download too. A plain truth test would offer the
  // download button again at 0 percent.
  const isRunning = percent !== null

  // Being ready outranks the rest: the check mark replaces the button, and neither bar nor reason
  // shows, even if a percent or a stop is still held. Removal is offered once there is something
  // to remove, be it finished, running or broken off. The download can't be started before the
  // model is known.
  return (
    <li className="rounded-panel border border-line bg-surface px-4 py-3 short:py-2">
      <div className="flex items-center gap-3">
        <div className="min-w-0 flex-1">
          <p id={id} className="font-semibold">
            {label}
          </p>
          <p className="text-small text-soft">
            {what}
            {model && ` · ${modelSizeLabel(model.approxBytes)}`}
          </p>
        </div>
        {onRemove && (ready || isRunning || stopped) && (
          <button
            type="button"
            className="nb-btn size-sm"
            aria-label={text('models', 'removeAria', { label })}
            disabled={removing}
            onClick={onRemove}
          >
            {text('models', 'remove')}
          </button>
        )}
        {ready ? (
          <p className="flex h-8 items-center gap-1.5 font-medium text-accent">
            <Check aria-hidden className="size-4" />
            {text('models', 'ready')}
          </p>
        ) : (
          <Button aria-describedby={id} busy={isRunning} disabled={!model} onClick={download.start}>
            {isRunning ? <Spinner /> : <Download aria-hidden className="size-4" />}
            {isRunning ? `${percent}%` : text('models', stopped ? 'resume' : 'download')}
          </Button>
        )}
      </div>
      {!ready && isRunning && (
        <ProgressBar label={text('models', 'downloadAria', { label })} value={percent} max={100} />
      )}
      {!ready && !isRunning && stopped && (
        <p className="mt-2 text-small text-soft">{text('models', stopped)}</p>
      )}
    </li>
  )
}

export interface ModelCardsProps {
  data: SetupStepData
  downloads: ModelDownloads
  ready: ForModels<boolean>
}

/**
 * Needs just two parts of the step data, so the cards can also be used where there is no whole
 * setup step to hand over.
 */
interface ShownCards extends Omit<ModelCardsProps, 'data'> {
  data: Pick<SetupStepData, 'settings' | 'onError'>
  removable?: boolean
  /** Leaves out the one that is there. */
  missingOnly?: boolean
}

/** The two models that run on this Mac, and how far each one is. */
export function ModelCards({ data, downloads, ready, removable = false, missingOnly = false }: ShownCards) {
  const text = useSetupText()
  const models = setupModels(data.settings)

  // Clears the last error first, so an old message doesn't outlive a new try. A failure ends as a
  // message in onError, which is why the caller can drop the promise. The inner remove hides this
  // function and is called detached from its object, so it must not rely on "this".
  async function remove({ remove }: ModelDownload) {
    data.onError(null)
    await remove().catch((error) => data.onError(errorMessage(error)))
  }

  // The order of this pair is the order of the cards. With missingOnly, a ready whisper and a
  // missing title leave just the title card. Without removable, onRemove is undefined and the card
  // has no remove button.
  return (
    <ul className="grid gap-2">
      {(['whisper', 'title'] as const).map(
        (which) =>
          !(missingOnly && ready[which]) && (
            <ModelCard
              key={which}
              label={text('models', MODEL_WORDS[which].label)}
              what={text('models', MODEL_WORDS[which].what)}
              model={models[which]}
              ready={ready[which]}
              download={downloads[which]}
              onRemove={removable ? () => void remove(downloads[which]) : undefined}
            />
          ),
      )}
    </ul>
  )
}

/** Stands where the first processing will, until the models are there. */
export function ModelsWaitPanel(props: ModelCardsProps) {
  // Neither option is passed on, so a model that is already there keeps its card, and none can be
  // removed while the user waits.
  const text = useSetupText()
  return (
    <>
      <p className="mb-4 text-soft">{text('models', 'wait')}</p>
      <ModelCards {...props} />
    </>
  )
}
