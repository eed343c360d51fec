/*
 * Shows one page in a Chromium of its own and steers it over the DevTools pipe. The constructor
 * starts the browser without waiting, and `#page` becomes a function for asking the page once it
 * is found and its script is in place. `load`, `run` and the commands sent through `#tell` all
 * wait for that promise, so they can be called at once. News comes back through the pipe's events:
 * loads, new windows, keys and links that lead elsewhere.
 */
import { EventEmitter } from 'node:events'
import { openDisplay } from './chromiumDisplay.ts'
import { type PageNews, pageScript, TELL } from './chromiumPageScript.ts'
import { type ChromiumProcess, startChromium } from './chromiumProcess.ts'
import type { EditCommand, KeyPress, ShellWindow, WindowOptions } from './shellHost.ts'

/** How the page is asked. */
type Ask = <Result>(method: string, params?: object) => Promise<Result>

interface Evaluated {
  result: { value?: unknown }
  exceptionDetails?: { text: string; exception?: { description?: string } }
}

/**
 * Chromium answers a navigation before the page has finished loading, so `load` runs this as well.
 * It is true at once or waits for the event.
 */
const IS_LOADED = `document.readyState === 'complete' || new Promise((done) => addEventListener('load', () => done()))`

/** An app window of Chromium, with a Chromium to itself. */
export class ChromiumWindow implements ShellWindow {
  isGone = false
  readonly #options: WindowOptions
  readonly #events = new EventEmitter<{ loaded: []; closed: [] }>()
  readonly #keys: { key: KeyPress; listener: () => void }[] = []
  readonly #chromium: Promise<ChromiumProcess>
  readonly #page: Promise<Ask>

  constructor(options: WindowOptions, flags: readonly string[], display = openDisplay()) {
    this.#options = options
    // Painted until the page is there.
    const ground = `data:text/html,<body style="background:${encodeURIComponent(options.backgroundColor)}">`
    const size = `--window-size=${options.width},${options.height}`
    this.#chromium = startChromium([...flags, size, `--app=${ground}`], display)
    this.#page = this.#chromium.then((chromium) => this.#findPage(chromium))
    // Told by whoever asks the page for something.
    this.#page.catch(() => {})
    // Covers a browser that ends as well as one that never started, so `onClosed` is heard in both
    // cases.
    this.#chromium.then(
      ({ gone }) => gone.then(() => this.#leave()),
      () => this.#leave(),
    )
  }

  async load(url: string) {
    const ask = await this.#page
    // Whatever isn't named here is refused.
    const permissions = ['audioCapture', 'clipboardSanitizedWrite']
    // Comes before the navigation, so the page has its permissions from its first script on.
    await ask('Browser.grantPermissions', { origin: new URL(url).origin, permissions })
    const { errorText } = await ask<{ errorText?: string }>('Page.navigate', { url })
    // A failed navigation is answered like any other, with the reason in this field.
    if (errorText) throw new Error(`${errorText} loading ${url}`)
    await this.run(IS_LOADED)
  }

  /**
   * Waits for a promise the script returns and gives back its value as a plain copy, so DOM nodes
   * and functions don't come through. A throw or a rejection in the page rejects here, with the
   * page's own description.
   */
  async run(script: string) {
    const ask = await this.#page
    const { result, exceptionDetails } = await ask<Evaluated>('Runtime.evaluate', {
      expression: script,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  edit(command: EditCommand) {
    // The event names no key; it only carries the editing command.
    this.#tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
  }

  /** For keys that are told while the window still opens. */
  onKey(key: KeyPress, listener: () => void) {
    this.#keys.push({ key, listener })
  }

  onLoaded(listener: () => void) {
    this.#events.on('loaded', listener)
  }

  onClosed(listener: () => void) {
    this.#events.on('closed', listener)
  }

  /**
   * The page may object through `beforeunload` and stay open. `end` doesn't leave it that choice.
   */
  close() {
    this.#tell('Page.close')
  }

  /** Ends its Chromium, whatever the page says. */
  async end() {
    const chromium = await this.#chromium.catch(() => null)
    await chromium?.end()
  }

  #tell(method: string, params?: object) {
    // A page that is gone has nothing to do any more.
    this.#page.then((ask) => ask(method, params)).catch(() => {})
  }

  /**
   * Called both when the page's target goes and when the process ends. The flag lets only the
   * first through, and is set before listeners run, so they already see `isGone`.
   */
  #leave() {
    if (this.isGone) return
    this.isGone = true
    this.#events.emit('closed')
  }

  async #findPage({ pipe, end }: ChromiumProcess): Promise<Ask> {
    // Listens before discovery is switched on, since pages that already exist are reported then.
    // The page without an opener is the app's own; one with an opener was opened by a page and is
    // closed again.
    const found = new Promise<string>((resolve) => {
      pipe.events.on('Target.targetCreated', ({ targetInfo: { targetId, type, openerId } }) => {
        if (type !== 'page') return
        if (openerId === undefined) resolve(targetId)
        else pipe.send('Target.closeTarget', { targetId }).catch(() => {})
      })
    })
    await pipe.send('Target.setDiscoverTargets', { discover: true })
    const targetId = await found
    pipe.events.on('Target.targetDestroyed', (target) => {
      if (target.targetId !== targetId) return
      this.#leave()
      // A browser without its page has no further use, so it is ended too.
      end()
    })
    const { sessionId } = await pipe.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    })
    const ask: Ask = (method, params) => pipe.send(method, params, sessionId)
    pipe.events.on('Page.loadEventFired', () => this.#events.emit('loaded'))
    // The answer is not used, as the new window is closed anyway. The call lets the owner hear the
    // address.
    pipe.events.on('Page.windowOpen', ({ url }) => this.#options.mayNavigate(url))
    pipe.events.on('Runtime.bindingCalled', ({ payload }) => this.#hear(JSON.parse(payload)))
    await ask('Page.enable')
    await ask('Runtime.enable')
    // The binding and the script name the same world, so the script finds the function there and
    // the page doesn't.
    await ask('Runtime.addBinding', { name: TELL, executionContextName: 'shell' })
    // The script reports a key by its place in this list, which matches `#keys` because keys are
    // only ever added at the end.
    const keys = this.#keys.map(({ key }) => key)
    const source = pageScript(this.#options.title, keys)
    await ask('Page.addScriptToEvaluateOnNewDocument', { worldName: 'shell', source })
    return ask
  }

  /**
   * The script has already stopped a navigation that leaves the origin, so an allowed one has to
   * be started again from here.
   */
  #hear(news: PageNews) {
    if ('key' in news) this.#keys[news.key]?.listener()
    else if (this.#options.mayNavigate(news.leaveTo)) this.#tell('Page.navigate', { url: news.leaveTo })
  }
}
