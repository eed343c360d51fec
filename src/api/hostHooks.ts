/** What the desktop shell lends the server. Each may be absent: the server then does without, or says so. */
export interface ApiHostHooks {
  getAppInfo?: () => { version: string; platform: string }
}
