/** Hides what is built but not ready to be shown. Turning a switch on is all it takes to bring it back. */
export const BETA_SCOPE: Readonly<
  Record<
    | 'trackEffects'
    | 'phoneSync'
    | 'importFolder'
    | 'phoneTitles'
    | 'transcribeBackend'
    | 'applyEffectsToAll'
    | 'privateLinksList'
    | 'advancedTab',
    boolean
  >
> = {
  trackEffects: true,
  phoneSync: false,
  importFolder: false,
  phoneTitles: false,
  transcribeBackend: false,
  applyEffectsToAll: false,
  privateLinksList: false,
  advancedTab: false,
}
