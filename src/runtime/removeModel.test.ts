/*
 * Checks with files on disk that `removeModel` unloads the title model while its files are still
 * there, and that they are gone afterwards. Other ids must not lead to an unload.
 */
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { expect, test } from 'vitest'
import { LOCAL_TITLE_MODEL_SPEC, modelFilePath } from './models.ts'
import { partialDownloadPath } from './partialDownload.ts'
import { removeModel } from './removeModel.ts'
import { isSeparatorModelDownloaded, separatorModelPath } from './separatorModel.ts'

test('the title model is let go before its files are, and what is no such model stays', async () => {
  const path = String(modelFilePath(LOCAL_TITLE_MODEL_SPEC.id))
  const files = [path, partialDownloadPath(path), `${partialDownloadPath(path)}.json`]
  mkdirSync(dirname(path), { recursive: true })
  for (const file of [...files, separatorModelPath()]) writeFileSync(file, 'model')

  const there = () => files.filter((file) => existsSync(file))
  let atUnload: string[] = []
  await removeModel(LOCAL_TITLE_MODEL_SPEC.id, async () => {
    atUnload = there()
  })
  expect([atUnload, there()]).toEqual([files, []])

  // Rejects when called, so the removal of `tiny` succeeds only if nothing is unloaded.
  const unload = () => Promise.reject(new Error('nothing to let go'))
  await removeModel('tiny', unload)
  // `modelFilePath` gives null for this id, so the call rejects before it removes anything.
  await expect(removeModel('htdemucs-4s', unload)).rejects.toThrow('Unknown model "htdemucs-4s"')
  expect(isSeparatorModelDownloaded()).toBe(true)
})
