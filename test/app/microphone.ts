/** In place of a microphone, an input that counts its samples. */
export const MICROPHONE = `
  navigator.mediaDevices.enumerateDevices = async () => [{ kind: 'audioinput' }]
  navigator.mediaDevices.getUserMedia = async () => {
    const track = new MediaStreamTrackGenerator({ kind: 'audio' })
    const writer = track.writable.getWriter()
    const [sampleRate, numberOfChannels, numberOfFrames] = [48_000, 2, 4800]
    const began = performance.now()
    let played = 0
    const playing = setInterval(async () => {
      while (track.readyState === 'live' && played < (performance.now() - began) * 96) {
        const data = Float32Array.from({ length: numberOfFrames * numberOfChannels }, () => played++)
        const timestamp = 1000 * performance.now()
        writer.write(
          new AudioData({ format: 'f32', sampleRate, numberOfFrames, numberOfChannels, timestamp, data }),
        ).catch(() => clearInterval(playing))
      }
    }, 20)
    globalThis.unplug = () => writer.close()
    return new MediaStream([track])
  }
`
