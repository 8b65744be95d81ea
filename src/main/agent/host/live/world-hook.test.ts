/*
 * Runs one finished ask through both halves of the hook and checks what the world is told,
 * depending on who is signed in when the ask ends.
 */
import { expect, it, vi } from 'vitest'
import type { FinishedAsk } from '../base/deps.ts'
import { createAskFootprints } from './footprints.ts'
import { worldHook } from './world-hook.ts'

/**
 * The null, like the malformed plan below, must be skipped without spoiling the valid referent
 * beside it.
 */
const referents = [{ phrase: 'My baby', id: 'repo:acme/shop', from: 'thread', confidence: 'sure' }, null]
const ASK = {
  request: { ask_id: 'a2', said: 'the shop' },
  situation: { thread: [{ ask_id: 'a1', said: 'open my baby' }] },
  entries: [
    { t: 'ask', said: 'the shop' },
    { t: 'plan', plan: { interpretation: 'malformed' } },
    { t: 'plan', plan: { interpretation: { referents } } },
    { t: 'step', result: { tool: 'open' } },
    { t: 'end', status: 'done', done_basis: 'verified' },
  ],
} as unknown as FinishedAsk

it.each([
  ['ada', [['my baby', 'repo:acme/shop']], 1],
  ['bob', [], 0],
])("when Ada's ask ends while %s is signed in, learns %j and %i paths", async (signedIn, aliases, paths) => {
  // The first `openAccount` call, made in `beforeAsk`, answers "ada", and later calls answer
  // `signedIn`. With "bob" the accounts differ, so neither aliases nor a path are stored.
  const world = {
    sync: async () => {},
    openAccount: vi.fn().mockReturnValueOnce('ada').mockReturnValue(signedIn),
    facts: vi.fn().mockReturnValue([{ id: 'repo:acme/shop' }]),
    learn: vi.fn(),
    recordTrajectory: vi.fn(),
  }
  const hook = worldHook(world, createAskFootprints(), () => true)
  await hook.beforeAsk?.(ASK.request)
  hook.afterAsk?.(ASK)
  expect(world.learn.mock.calls).toEqual(aliases)
  expect(world.recordTrajectory).toHaveBeenCalledTimes(paths)
})
