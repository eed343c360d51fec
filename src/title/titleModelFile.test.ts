/*
 * Runs a whole download of the title model against a local server, with a small file written on
 * the spot. The status is read before, during and after it, and a second download has to find the
 * file in place.
 */
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startMirror } from '../../test/mirror.ts'
import { writeTitleModel } from '../../test/models/titleModel.ts'
import { takeModelsFrom } from '../../test/takeModelsFrom.ts'
import { withTempFolder } from '../filesystem/tempFolder.ts'
import { downloadLocalTitleModel, localTitleModelStatus, type TitleModelProgress } from './titleModelFile.ts'

test('the model is fetched once, telling how far it is', () =>
  withTempFolder('pellucrane-test-', async (folder) => {
    const published = join(folder, 'model.gguf')
    writeTitleModel(published, ['River'])
    const file = readFileSync(published)
    const { origin, requests } = await startMirror(file)
    // Size and hash are taken from the very file that is served, since the download is checked
    // against what is published.
    takeModelsFrom(origin, file.length, createHash('sha256').update(file).digest('hex'))

    const missing = { id: 'qwen3-4b-q4_k_m', downloaded: false, fileBytes: null, downloading: false }
    expect(localTitleModelStatus()).toMatchObject(missing)
    const heard: TitleModelProgress[] = []
    const arriving = downloadLocalTitleModel((progress) => heard.push(progress))
    // Read before anything is awaited: the download has to count as running as soon as it's
    // called.
    expect(localTitleModelStatus()).toMatchObject({ downloaded: false, downloading: true })
    const there = { downloaded: true, fileBytes: file.length, downloading: false }
    expect(await arriving).toMatchObject(there)
    expect(heard.at(-1)).toEqual({ downloadedBytes: file.length, totalBytes: file.length, percent: 100 })
    expect(await downloadLocalTitleModel()).toEqual(localTitleModelStatus())
    // Still one request after two downloads, so the second was answered from the file on disk.
    expect(requests).toHaveLength(1)
  }))
