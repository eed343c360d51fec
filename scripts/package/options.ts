import { brandNameFor, type ProductRecord } from '../../src/app/product.ts'
import { ADDRESSES } from '../../src/shared/buildSettings.ts'
import { publishTargets } from '../publish-build.ts'

/** What `package.json` tells the packager, in the words of the songwriters' app. */
export interface CommonOptions {
  files: string[]
  mac: { category: string; extendInfo: Record<string, string> }
}

/** Pro is for work memos: it knows no lyrics and has no tuner. */
const PRO_CATEGORY = 'public.app-category.productivity'
const PRO_REASONS = {
  NSMicrophoneUsageDescription: 'It is needed to record memos.',
  NSSpeechRecognitionUsageDescription: 'It is needed to write down the words of your memos.',
  NSAppleEventsUsageDescription:
    'It is needed to read what you keep in Notes, and to move a recording you delete to the Trash.',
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
      ...(isPro && { category: PRO_CATEGORY }),
      icon: `build/app-icon/${isPro ? 'icon-pro' : 'icon'}.png`,
      artifactName: `${downloadStem}-\${version}-\${arch}.\${ext}`,
      // An installed app takes its updates from the second.
      target: isRelease ? ['dmg', 'zip'] : ['dmg'],
      extendInfo: {
        ...common.mac.extendInfo,
        ...(isPro && PRO_REASONS),
        CFBundleDisplayName: brandNameFor(product),
      },
    },
  }
}
