import { type Edition, isEdition } from '../shared/edition.ts'
import { devToolsEnabled } from './gates.ts'
import { currentProduct } from './product.ts'

/** A packaged app is always its product's edition; a checkout may try the other one. */
export function resolveEdition(product: { edition: Edition } = currentProduct(), env = process.env): Edition {
  const asked = env.PELLUCRANE_EDITION
  return isEdition(asked) && devToolsEnabled(env) ? asked : product.edition
}
