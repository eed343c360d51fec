import { Refusal } from './refusal.ts'
import type { SpacesConfig } from './spaces.ts'

/** What a running control plane works with, the same for every request. */
export interface ControlPlane {
  /** The settings. */
  env: NodeJS.ProcessEnv
  /** Null without the settings of a store; what needs one is then answered with 503. */
  store: SpacesConfig | null
  now: () => Date
}

export function storeOf({ store }: ControlPlane): SpacesConfig {
  if (!store) throw new Refusal(503, 'This control plane has no storage')
  return store
}
