/** The numbers as the model files hold them: little-endian, one after the other. */
export const int32 = (...numbers: number[]) => Buffer.from(Int32Array.from(numbers).buffer)

export const float32 = (numbers: Iterable<number>) => Buffer.from(Float32Array.from(numbers).buffer)

/** Good for zero and for numbers that are neither very small nor very large; the last digits are cut off. */
export function float16(numbers: Iterable<number>) {
  const full = new Uint32Array(Float32Array.from(numbers).buffer)
  const half = (bits: number) => ((bits >>> 16) & 0x8000) | (((bits & 0x7fffffff) >>> 13) - 0x1c000)
  return Buffer.from(Uint16Array.from(full, (bits) => (bits === 0 ? 0 : half(bits))).buffer)
}
