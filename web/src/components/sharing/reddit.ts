import { cutText } from '#shared/cutText.ts'
import { readStored, writeStored } from '../../lib/storage.ts'

export const DEFAULT_POST_TITLE = "This is a new song I'm working on"
export const REDDIT_TITLE_MAX = 300
export const DEFAULT_SUBREDDIT = 'Songwriting'

const LAST_SUBREDDIT_KEY = 'pellucrane.reddit.lastSubreddit'

/** A subreddit from whatever was typed or pasted: empty for none, null when it can't be one. */
export function normalizeSubreddit(typed: string) {
  const name = typed
    .trim()
    .replace(/^https?:\/\/([a-z]+\.)?reddit\.com/i, '')
    .replace(/^\/?r\//i, '')
    .replace(/\/.*/s, '')
  return typed.trim() === '' || /^\w{2,21}$/.test(name) ? name : null
}

export const redditTitle = (title: string) => cutText(title.replace(/\s+/g, ' ').trim(), REDDIT_TITLE_MAX)

export function redditSubmitUrl(subreddit: string, title: string) {
  const place = subreddit ? `/r/${encodeURIComponent(subreddit)}/submit` : '/submit'
  return `https://www.reddit.com${place}?${new URLSearchParams({ title: redditTitle(title) })}`
}

/** Where the user posted last; empty when they chose it on Reddit. */
export const readLastSubreddit = () =>
  normalizeSubreddit(readStored(LAST_SUBREDDIT_KEY) ?? DEFAULT_SUBREDDIT) ?? DEFAULT_SUBREDDIT

export const writeLastSubreddit = (subreddit: string) => writeStored(LAST_SUBREDDIT_KEY, subreddit)
