import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { currentProduct } from '../app/product.ts'

const FOLDER = { music: 'pellucrane-share', pro: 'pellucrane-share-pro' }

/** Where files lie that are on their way out of the app. Each product clears its own when it quits. */
export const shareTempDir = () =>
  process.env.PELLUCRANE_SHARE_TMP_DIR || join(tmpdir(), FOLDER[currentProduct().id])
