/*
 * Times how long the window takes to render a track with its effects and send it off, against
 * ffmpeg doing comparable work. The sound and its effects are in place before the page opens, and
 * setup is marked as done before that too. Each round then shares the same recording from the menu
 * and ends when the page tries to send it.
 */
import { join } from 'node:path'
import { chromium } from 'playwright'
import { chromiumPath } from '../shell/host/chromiumPath.ts'
import { runFfmpeg } from '../src/audio/runFfmpeg.ts'
import { clearRecordingStates } from '../src/database/recordingState.ts'
import { rememberSetup } from '../test/pastSetup.ts'
import { fastestInTurns } from './inTurns.ts'
import { withLargeLibrary } from './largeLibrary.ts'

const ROUNDS = 5
const MINUTES = 3
/**
 * Two channels, parted by the bar, at 48 kHz for 180 seconds. The first swells between 0.06 and
 * 0.3, so the compressor gets a changing level.
 */
const SOUND = `aevalsrc=0.3*sin(1400*t)*(0.6+0.4*sin(t))|0.3*sin(900*t):s=48000:d=${60 * MINUTES}`

/**
 * The gains run from -2 to 2 over and over: band 0 has -2, band 4 has 2, and the last, band 22,
 * has 0.
 */
const EFFECTS = {
  bypass: false,
  gains: Array.from({ length: 23 }, (_, band) => (band % 5) - 2),
  compEnabled: true,
  reverbEnabled: true,
  reverbPresetId: 'hall',
}

/** The same work: pass filters, 23 bands, air, compressor, and the hall out of a noise that dies away. */
const CHAIN = [
  'highpass=f=80,lowpass=f=10000',
  ...EFFECTS.gains.map((gain, band) => `equalizer=f=${Math.round(40 * 1.3 ** band)}:t=o:w=0.5:g=${gain}`),
  'treble=f=12000:g=-10,acompressor=threshold=-24dB:ratio=4,asplit[dry][sent]',
].join(',')
/**
 * The noise fades to about 0.0014 of its level by its end, exp(-6.6). Without eval=frame the
 * volume would be worked out only once and nothing would fade.
 */
const HALL =
  "anoisesrc=d=2.2:r=48000:a=0.1,volume='exp(-3*t)':eval=frame,aformat=channel_layouts=stereo[hall]"
/**
 * The labels join the parts: the chain ends in two copies, one of which is convolved with the hall
 * and then mixed with the other.
 */
const MIXED = `[0]${CHAIN};${HALL};[sent][hall]afir[wet];[dry][wet]amix`

/** A share ends where it would leave the page. */
const KEEP_SHARES = `
  globalThis.onShare = () => {}
  const send = fetch
  globalThis.fetch = (address, request) => {
    if (!address.startsWith('/api/share?')) return send(address, request)
    onShare()
    return Promise.resolve(Response.json({ ok: true }))
  }
`

export default [
  {
    name: `a track of ${MINUTES} minutes with its effects, from the menu until it leaves the window`,
    limitName: 'ffmpeg with the same effects',
    aim: 2,
    // Asks for a library of a single recording, since only one track is rendered.
    run: () =>
      withLargeLibrary(async ({ ids, index, store, origin }) => {
        // The library is filled with everything trashed; without this the list would show no
        // recording to click.
        clearRecordingStates(index, ids)
        const [id = ''] = ids
        const recording = join(store, `${id}.m4a`)
        // Overwrites the empty file that came with the store, which is why ffmpeg needs -y.
        await runFfmpeg(['-y', '-f', 'lavfi', '-i', SOUND, '-c:a', 'aac', recording])
        await fetch(`${origin}/api/recording-effects`, {
          method: 'POST',
          body: JSON.stringify({ set: { [id]: EFFECTS } }),
        })
        const browser = await chromium.launch({ executablePath: chromiumPath() })
        try {
          const context = await browser.newContext()
          await rememberSetup(context)
          const page = await context.newPage()
          // Has to come before the page is opened: init scripts run ahead of the page's own, so
          // the app finds the replaced fetch from the start.
          await page.addInitScript(KEEP_SHARES)
          await page.goto(origin)
          await page.locator('[data-id]').first().click()
          return await fastestInTurns(ROUNDS, {
            ours: async () => {
              // Not awaited yet, since it resolves only through the clicks below. It has to come
              // before them, so that onShare is this round's when the share is sent.
              const sent = page.evaluate('new Promise((resolve) => { onShare = resolve })')
              await page.getByRole('button', { name: 'Memo actions' }).click()
              await page.getByRole('menuitem', { name: 'Share to Other…' }).click()
              await sent
            },
            limit: () =>
              runFfmpeg(['-y', '-i', recording, '-filter_complex', MIXED, join(store, 'rendered.wav')]),
          })
        } finally {
          await browser.close()
        }
      }, 1),
  },
]
