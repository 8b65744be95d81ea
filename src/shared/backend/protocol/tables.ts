// "/rest/v1/…"
import { z } from 'zod'
import { text } from './common.ts'

/** "/jarn_user_skills" */
export const NewSkill = z.object({
  user_id: text,
  name: text.max(120),
  description: z.string().max(300),
  content: text.max(20_000),
  category: text.max(40).default('custom'),
  tags: z.array(z.string()).default([]),
  status: z.enum(['active', 'paused']).default('active'),
})
/**
 * Has no defaults, unlike `NewSkill`: an absent field must stay absent, or a mere rename would
 * also set a paused skill's `status` to "active".
 */
export const SkillChange = z.object({
  name: text.max(120).optional(),
  description: z.string().max(300).optional(),
  content: text.max(20_000).optional(),
  status: z.enum(['active', 'paused']).optional(),
})

/**
 * Built on the output type, so `category`, `tags` and `status` are required here although a new
 * skill may omit them.
 */
export interface SkillRow extends z.output<typeof NewSkill> {
  id: string
  updated_at: string
}

/** "/users" */
export interface UserRow {
  auth_user_id: string
  email: string
  created_at: string
  desktop_first_used_at: string | null
}
