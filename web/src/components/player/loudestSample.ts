let samples = new Float32Array()

/** How loud it is right now, from 0 to 1 and beyond. */
export function loudestSample(analyser: AnalyserNode) {
  if (samples.length !== analyser.fftSize) samples = new Float32Array(analyser.fftSize)
  analyser.getFloatTimeDomainData(samples)
  let peak = 0
  for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return peak
}
