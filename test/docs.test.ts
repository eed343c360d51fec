/*
 * Looks up the names that four Markdown pages put in backticks: one with a slash has to exist as a
 * path from the checkout, any other has to occur somewhere in the TypeScript sources.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { repoRoot } from '../src/filesystem/repoRoot.ts'

const root = repoRoot(new URL('../src/api/main.ts', import.meta.url).href)

/** A path from the checkout, the name of a file, or that of a constant. */
const NAMED =
  /`((?:src|web|shell|control-plane|tools|scripts|test|docs)\/[^`\s]*|\w+\.tsx?|[A-Z]+(?:_[A-Z]+)+)`/g

/**
 * Each file's name goes before its text, so a page may name a file that no source mentions.
 */
const sources = ['src', 'web/src', 'shell', 'scripts'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.tsx?$/.test(name))
    .map((name) => `${name}\n${readFileSync(join(root, folder, name), 'utf8')}`),
)

test.each(['README.md', 'docs/how-it-works.md', 'docs/first-mac.md', 'src/container/README.md'])(
  'what %s names is there',
  (page) => {
    const names = Array.from(readFileSync(join(root, page), 'utf8').matchAll(NAMED), ([, name = '']) => name)
    const isThere = (name: string) =>
      name.includes('/') ? existsSync(join(root, name)) : sources.some((source) => source.includes(name))
    // Were nothing matched, the check below would pass on an empty list.
    expect(names.length).toBeGreaterThan(0)
    expect(names.filter((name) => !isThere(name))).toEqual([])
  },
)
