import type { Edition } from '../shared/edition.ts'
import { builtProduct } from './buildInfo.ts'

export const PRODUCT_IDS = ['music', 'pro'] as const
export type ProductId = (typeof PRODUCT_IDS)[number]

export interface ProductRecord {
  id: ProductId
  appId: string
  /** Names the Apple Notes export folder, which is looked up by name, and Keychain items. People see `APP_DISPLAY_NAME`. */
  displayName: string
  homeDirName: string
  apiPort: number
  keychainPrefix: string
  launchAgentLabel: string
  updatePath: string
  edition: Edition
}

export const PRODUCTS: Record<ProductId, ProductRecord> = {
  music: {
    id: 'music',
    appId: 'com.pellucrane.app',
    displayName: 'PelluCrane',
    homeDirName: 'PelluCrane',
    apiPort: 8787,
    keychainPrefix: 'com.pellucrane',
    launchAgentLabel: 'com.pellucrane.watcher',
    updatePath: 'updates',
    edition: 'music',
  },
  pro: {
    id: 'pro',
    appId: 'com.pellucrane.pro',
    displayName: 'PelluCrane Pro',
    homeDirName: 'PelluCrane Pro',
    apiPort: 8797,
    keychainPrefix: 'com.pellucrane.pro',
    launchAgentLabel: 'com.pellucrane.pro.watcher',
    updatePath: 'updates-pro',
    edition: 'work',
  },
}

export const isProductId = (value: unknown): value is ProductId => PRODUCT_IDS.some((id) => id === value)

export function resolveProductId(env: NodeJS.ProcessEnv, buildApp: ProductId | null): ProductId {
  return isProductId(env.PELLUCRANE_APP) ? env.PELLUCRANE_APP : (buildApp ?? 'music')
}

let product: ProductRecord | undefined

/** Decided at the first call and kept, so that no setting read later can split a process between two homes. */
export function currentProduct(): ProductRecord {
  product ??= PRODUCTS[resolveProductId(process.env, builtProduct())]
  return product
}

export const brandNameFor = (record: ProductRecord) => record.displayName.replace('PelluCrane', 'Pellucrane')

export const APP_DISPLAY_NAME = brandNameFor(currentProduct())
