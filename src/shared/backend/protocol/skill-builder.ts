import { z } from 'zod'
import { text } from './common.ts'

/** "skill-builder" */
export const SkillBuildRequest = z.object({
  /** Continues an earlier build. */
  build_id: text.max(80).optional(),
  message: text.max(21_000).optional(),
  /** Asks for the finished skill, whatever is still open. */
  finalize: z.literal(true).optional(),
})
export type SkillBuildRequest = z.input<typeof SkillBuildRequest>

export const BuiltSkill = z.object({
  name: z.string(),
  description: z.string(),
  category: z.string(),
  tags: z.array(z.string()),
  content: z.string(),
})

export interface SkillBuildReply {
  build_id: string
  action: 'ask' | 'finalize'
  message: string
  skill?: z.output<typeof BuiltSkill>
  thoughts: { label: string }[]
}
