/*
 * Checks which path `foundFile` picks for a spoken name from the results of earlier asks. The rows
 * vary how many later asks found nothing: "it" then gives no file, while a fuller description
 * still reaches further back.
 */
import { expect, it } from 'vitest'
import type { Situation, ThreadEntry } from '../../../src/shared/loop/situation.ts'
import { foundFile } from './targets.ts'

const [PDF, NOTES_FILE] = ['/home/Home insurance.pdf', '/home/Insurance notes.txt']
/**
 * Called without paths, it makes an ask that found nothing, with an empty `read`.
 */
const found = (...paths: string[]): ThreadEntry => ({
  ask_id: 'a',
  at: '',
  said: '',
  status: 'done',
  steps: [{ tool: 'service', state: 'verified', read: paths.join('\n') }],
  outputs: [],
})
/**
 * An open window named like the file puts the bare name "Notes" to the test.
 */
const NOTES: Situation['windows'] = [{ id: 'w1', app: 'Notes', title: 'Notes', on_screen: true }]

it.each<[name: string, thread: ThreadEntry[], path: string | undefined]>([
  ['it', [found(PDF)], PDF],
  ['it', [found(PDF), found()], undefined],
  ['that', [found(PDF), found()], undefined],
  ['the insurance PDF', [found(PDF), found(), found()], PDF],
  ['my insurance file', [found(PDF)], undefined],
  ['the insurance', [found(PDF), found(NOTES_FILE), found()], NOTES_FILE],
  ['the notes', [found(NOTES_FILE)], NOTES_FILE],
  ['the notes', [found(NOTES_FILE), found()], undefined],
  ['Notes', [found(NOTES_FILE)], undefined],
])('takes "%s" for a file that an earlier ask has found (%#)', (name, thread, path) => {
  expect(foundFile(name, { thread, windows: NOTES })).toBe(path)
})
