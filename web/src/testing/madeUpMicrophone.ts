/** Chromium's own way to make a track of any sound. */
declare class MediaStreamTrackGenerator extends MediaStreamTrack {
  constructor(options: { kind: 'audio' })
  readonly writable: WritableStream<AudioData>
}

interface Played {
  sampleRate?: number
  channels?: number
  frames?: number
}

/** An input that gives what a test plays in: no two samples are the same, so that each can be found again. */
export function madeUpMicrophone() {
  const track = new MediaStreamTrackGenerator({ kind: 'audio' })
  const writer = track.writable.getWriter()
  let played = 0
  return {
    track,
    async play({ sampleRate = 48_000, channels = 2, frames = 480 }: Played = {}) {
      const data = Float32Array.from({ length: frames * channels }, () => played++)
      const timestamp = 1000 * (performance.now() - (1000 * frames) / sampleRate)
      await writer.write(
        new AudioData({
          format: 'f32',
          sampleRate,
          numberOfFrames: frames,
          numberOfChannels: channels,
          timestamp,
          data,
        }),
      )
    },
    unplug: () => writer.close(),
  }
}
