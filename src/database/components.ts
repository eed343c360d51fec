import { isRecord } from '../shared/isRecord.ts'
import type { HeardComponent } from '../shared/tags.ts'
import { jsonObject } from './json.ts'

/** The components in the `evidence_json` of an analysis; what can't be read is left out. */
export function parseComponents(evidenceJson: string | null): HeardComponent[] {
  const components = jsonObject(evidenceJson)?.components
  if (!Array.isArray(components)) return []
  return components.filter(isRecord).flatMap(({ label, confidence, frameFraction }) =>
    typeof label === 'string'
      ? [
          {
            label,
            ...(typeof confidence === 'number' && { confidence }),
            ...(typeof frameFraction === 'number' && { frameFraction }),
          },
        ]
      : [],
  )
}
