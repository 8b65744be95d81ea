/*
 * Caches the account's current goal and keeps requests for it few and in order. Reads with the
 * same slot version share one call, and a goal that is set meanwhile outdates the answer still on
 * its way. A cached null is a real answer, meaning no goal.
 */
import type { NewGoal, UserGoal } from '../../../shared/backend/protocol/user-choices.ts'
import { clamp } from '../../../shared/util/clamp.ts'
import { validItems } from '../../../shared/util/valid-items.ts'
import { z } from '../backend/schema.ts'
import { bodyOf, isFresh, type VibeMemory } from './vibe-memory.ts'

const text = z.string().min(1)
const count = z.number().optional().catch(undefined)
const GoalReply = z.object({
  goal: z
    .object({
      objective: text,
      status: text.catch('active'),
      steps: validItems(z.object({ text, done: z.boolean().catch(false) })),
      done: count,
      total: count,
    })
    .transform(({ steps, done = 0, total = steps.length, ...goal }): UserGoal => {
      // With a total of 3.7 and done at 9, both become 3; a negative total becomes 0, which forces
      // done to 0 as well.
      const all = Math.max(0, Math.trunc(total))
      return { ...goal, steps, total: all, done: clamp(Math.trunc(done), 0, all) }
    })
    .nullable()
    .catch(null),
})

/** What the user works towards at present; null when that is nothing. */
export function createUserGoal(memory: VibeMemory) {
  const goal = memory.remember<UserGoal | null>()
  let inFlight: { version: string; reply: Promise<UserGoal | null> } | undefined

  function refreshGoal(): Promise<UserGoal | null> {
    const { version } = goal
    // A request begun under another version may carry an outdated goal, so it isn't shared.
    if (inFlight?.version === version) return inFlight.reply
    const reply = memory
      .call({ route: '/goal' })
      .then((answer) => {
        const read = GoalReply.safeParse(bodyOf(answer)).data
        // An unreadable reply skips this, and the caller gets the goal already cached.
        if (read) goal.keep(read.goal, Date.now(), version)
        return goal.last?.value ?? null
      })
      .finally(() => {
        // A newer request may have taken the place of this one and must stay shared.
        if (inFlight?.reply === reply) inFlight = undefined
      })
    inFlight = { version, reply }
    return reply
  }
  const warmUserGoal = () => {
    if (!isFresh(goal)) void refreshGoal()
  }

  return {
    refreshGoal,
    /** Prefetches the goal. */
    warmUserGoal,
    peekUserGoalForTests: (): UserGoal | null => goal.last?.value ?? null,
    /** Returns the cached goal at once and refreshes it for the next call. */
    async fetchUserGoalForTests(): Promise<UserGoal | null> {
      // Waits only when there is no goal to show and the slot is stale. A fresh null is returned
      // as it is, without a call.
      if (!goal.last?.value && !isFresh(goal)) return refreshGoal()
      warmUserGoal()
      return goal.last?.value ?? null
    },

    async setUserGoalForTests(objective: string, steps?: NewGoal['steps']): Promise<boolean> {
      const body: NewGoal = {
        objective: objective.trim(),
        steps: steps
          ?.map((step) => ({ text: step.text.trim(), done: step.done === true }))
          .filter((step) => step.text),
      }
      if (!body.objective) return false
      return Object(await memory.change(goal, { route: '/set_goal', body })).ok === true
    },
  }
}
