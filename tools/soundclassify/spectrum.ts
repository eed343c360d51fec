/** Makes a function that tells how strong each frequency is in a piece of sound of that length, a power of two. */
export function makeSpectrum(size: number) {
  const half = size / 2
  const angles = Array.from({ length: size }, (_, index) => (2 * Math.PI * index) / size)
  const cosines = Float64Array.from(angles, Math.cos)
  const sines = Float64Array.from(angles, Math.sin)
  // Without a soft start and end, the edges of the piece would sound like clicks.
  const fade = Float64Array.from(angles, (angle) => (1 - Math.cos(angle)) / size)
  const mirrored = new Uint32Array(size)
  for (let bit = 1; bit < size; bit *= 2) {
    for (let index = 0; index < bit; index++) {
      mirrored[index] = (mirrored[index] as number) * 2
      mirrored[index + bit] = (mirrored[index] as number) + 1
    }
  }
  const real = new Float64Array(size)
  const imaginary = new Float64Array(size)
  const power = new Float64Array(half)

  /** The answer is overwritten by the next call. */
  return (samples: Float32Array, start: number) => {
    for (let index = 0; index < size; index++) {
      const from = mirrored[index] as number
      real[index] = (samples[start + from] as number) * (fade[from] as number)
    }
    imaginary.fill(0)
    for (let span = 1; span < size; span *= 2) {
      const stride = half / span
      for (let block = 0; block < size; block += 2 * span) {
        for (let step = 0; step < span; step++) {
          const cosine = cosines[step * stride] as number
          const sine = sines[step * stride] as number
          const low = block + step
          const high = low + span
          const x = real[high] as number
          const y = imaginary[high] as number
          const turnedX = x * cosine + y * sine
          const turnedY = y * cosine - x * sine
          real[high] = (real[low] as number) - turnedX
          imaginary[high] = (imaginary[low] as number) - turnedY
          real[low] = (real[low] as number) + turnedX
          imaginary[low] = (imaginary[low] as number) + turnedY
        }
      }
    }
    for (let index = 0; index < half; index++) {
      power[index] = (real[index] as number) ** 2 + (imaginary[index] as number) ** 2
    }
    return power
  }
}
