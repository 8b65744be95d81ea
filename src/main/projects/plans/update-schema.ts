/*
 * Bounds the size and shape of the updates that pages send, before the store applies them.
 */
import { z } from 'zod'

/**
 * An action's status is plain text here too; applyOps checks it against the known ones. Further
 * fields of upsertAction may have any name but must be such texts.
 */
const text = z.string().max(4000)
/** What a page may change in the plans. */
export const PLAN_UPDATES = z
  .array(
    z.object({
      projectId: z.string().min(1).max(600),
      projectName: text,
      projectPath: text.optional(),
      repoKey: text.optional(),
      ops: z
        .array(
          z.union([
            z.object({ op: z.literal('upsertAction'), key: text }).catchall(text),
            z.object({
              op: z.literal('setActionStatus'),
              key: text,
              status: text,
              evidence: text.optional(),
            }),
            z.object({ op: z.literal('setGoalStatus'), goalId: text, status: z.enum(['done', 'dropped']) }),
            z.object({ op: z.literal('confirmGoal'), goalId: text }),
          ]),
        )
        .max(50),
    }),
  )
  .max(50)
