import { brandNameFor, type ProductRecord } from '../../src/app/product.ts'
import { ADDRESSES } from '../../src/shared/buildSettings.ts'
import { publishTargets } from '../publish-build.ts'

/** What both products have in common, as `package.json` tells the packager. */
export interface CommonOptions {
  files: string[]
  mac: { extendInfo: Record<string, string> }
}

/** A release finds its updates by itself. Any other build is for a trial, and stays as it is. */
export function packagingOptions(
  common: CommonOptions,
  { product, isRelease, additions }: { product: ProductRecord; isRelease: boolean; additions: string },
) {
  const { downloadStem, releaseDir } = publishTargets(product.id, '')
  const isPro = product.id === 'pro'
  return {
    ...common,
    appId: product.appId,
    productName: product.displayName,
    // Names the folder in which the downloaded updates wait: one for each product.
    extraMetadata: { name: downloadStem.toLowerCase() },
    directories: { output: releaseDir },
    publish: isRelease ? { provider: 'generic', url: `${ADDRESSES.webSite}/${product.updatePath}` } : null,
    files: [
      ...common.files,
      ...(isPro ? [] : ['!dist/src/pro/**']),
      { from: 'web/src/data', to: 'dist/web/src/data', filter: '*.json' },
      { from: `${additions}/app`, to: '.', filter: '**/*' },
    ],
    extraResources: [{ from: `${additions}/resources`, to: '.' }],
    mac: {
      ...common.mac,
      icon: `build/app-icon/${isPro ? 'icon-pro' : 'icon'}.png`,
      artifactName: `${downloadStem}-\${version}-\${arch}.\${ext}`,
      // An installed app takes its updates from the second.
      target: isRelease ? ['dmg', 'zip'] : ['dmg'],
      extendInfo: {
        ...common.mac.extendInfo,
        CFBundleDisplayName: brandNameFor(product),
        // There's no tuner in Pro.
        ...(isPro && { NSMicrophoneUsageDescription: 'It is needed to record takes.' }),
      },
    },
  }
}
