/*
 * Draws a head with antenna, ears and face as a lucide icon, so it takes the same props as the
 * library's own.
 */
import { createLucideIcon } from 'lucide-react'

export const RedditMark = createLucideIcon('reddit-mark', [
  ['ellipse', { cx: 12, cy: 14, rx: 8, ry: 6, key: 'head' }],
  ['path', { d: 'M12 8l1-5 4 1', key: 'antenna' }],
  ['circle', { cx: 18.5, cy: 4.5, r: 1.5, key: 'tip' }],
  ['path', { d: 'M5.5 10.4a2 2 0 1 0-1.4 3.2M18.5 10.4a2 2 0 1 1 1.4 3.2', key: 'ears' }],
  ['path', { d: 'M9 12.5v.5M15 12.5v.5M9 16.5q3 1.8 6 0', key: 'face' }],
])
