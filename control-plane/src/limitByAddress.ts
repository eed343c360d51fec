import { isIPv6 } from 'node:net'
import { SupportRateLimiter } from './support.ts'

const AN_HOUR = 20

/** Behind a proxy whose header isn't read, everybody comes from this machine. */
const isThisMachine = (address: string) => address === '::1' || address.startsWith('127.')

/** Who is given an IPv6 address is given a whole network of them, which the first four of its eight groups name. */
function networkOf(address: string) {
  if (!isIPv6(address)) return address
  const [start = [], end = []] = address.split('::').map((groups) => groups.split(':').filter(Boolean))
  const zeros = Array<string>(8 - start.length - end.length).fill('0')
  return [...start, ...zeros, ...end].slice(0, 4).join(':')
}

/** Only so much comes from one address in any hour: a stranger has as many device keys as they like. */
export function limitByAddress() {
  const limiter = new SupportRateLimiter(AN_HOUR)
  return (address: string, now: number) => !isThisMachine(address) && limiter.limited(networkOf(address), now)
}
