import { Download } from 'lucide-react'
import type { ApiModel } from '#shared/models.ts'
import { formatModelBytes } from '../../data/byteLabels.ts'
import { Button } from '../controls/Button.tsx'
import type { ModelFollower } from './useModelFollower.ts'

interface ModelFileProps {
  model: ApiModel
  follower: ModelFollower
  /** Beside the button, as long as the model is missing. */
  note?: string
}

/** Whether a model is on this Mac, and the button that fetches it. */
export function ModelFile({ model, follower: { followed, download }, note }: ModelFileProps) {
  if (model.downloaded) {
    return <p className="text-small text-soft">Downloaded ({formatModelBytes(model.fileBytes ?? 0)}).</p>
  }
  return (
    <div className="flex items-center gap-3">
      <Button busy={followed !== null} onClick={() => download(model.id)}>
        <Download aria-hidden className="size-4" />
        {followed?.id === model.id
          ? `Downloading… ${followed.percent}%`
          : `Download (${formatModelBytes(model.approxBytes)})`}
      </Button>
      {note && <p className="text-small text-soft">{note}</p>}
    </div>
  )
}
