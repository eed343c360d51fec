import { currentProduct } from './product.ts'

export const EDITIONS = ['music', 'work'] as const
export type Edition = (typeof EDITIONS)[number]

export const isEdition = (value: unknown): value is Edition => EDITIONS.some((edition) => edition === value)

/** A packaged app is always its product's edition; a checkout may try the other one. */
export function resolveEdition(product: { edition: Edition } = currentProduct(), env = process.env): Edition {
  const asked = env.PELLUCRANE_EDITION
  return isEdition(asked) && env.PELLUCRANE_PACKAGED !== '1' ? asked : product.edition
}
