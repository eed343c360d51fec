/*
 * Checks the user prompt line by line, for a sung take and for a memo at work, so a line too many
 * or out of order fails.
 */
import { expect, test } from 'vitest'
import { buildUserPrompt } from './prompts.ts'

/**
 * The line break and the blank at the end are to be trimmed, and 83.5 rounds up to 84.
 */
const take = { transcript: '\nharbour lights ', contentHint: 'sung with guitar', durationSeconds: 83.5 }

test('the model is told what is known of a take', () => {
  expect(buildUserPrompt(take).split('\n')).toEqual([
    'Label this voice memo with 5 to 10 of its own words, and give its category.',
    'Duration: 84s',
    'Acoustic hint: sung with guitar',
    'Transcript (may be partial / sung / noisy):',
    'harbour lights',
  ])
})

test('a memo at work is asked for by its words alone', () => {
  // The hint is still passed in here, but only music shows one.
  expect(buildUserPrompt({ ...take, transcript: ' ', edition: 'work' }).split('\n')).toEqual([
    'Propose a short title for this work voice memo.',
    'Duration: 84s',
    'Transcript (spoken, may be partial / noisy):',
    '(empty)',
  ])
})
