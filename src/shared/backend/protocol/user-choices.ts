/*
 * Covers the choices kept for a user: settings, the tools and addresses they use, and their
 * current goal. Settings and tool use share one body whose `op` selects the operation, while
 * saving an address and setting a goal have bodies of their own. The settings reply reuses the
 * patch type, so a reader must expect any setting to be absent.
 */
import { z } from 'zod'
import { USE_CASE_IDS } from '../use-cases.ts'
import { text } from './common.ts'

/** "desktop-vibe-memory": kept for the account or, when nobody is signed in, for the device in `distinctId`. */
export const DeviceOwner = z.object({ distinctId: text })
export type DeviceOwner = z.input<typeof DeviceOwner>
/**
 * Absent and null differ: `{ use_case: null }` is a valid patch that carries an explicit null,
 * while `{}` says nothing about the use case. The other settings, such as `voice_style`, refuse
 * null.
 */
export const SettingsPatch = z.object({
  character: text.nullable().optional(),
  use_case: z.enum(USE_CASE_IDS).nullable().optional(),
  voice_style: z.enum(['chill', 'energetic']).optional(),
  model_tier: text.optional(),
  autopilot: z.boolean().optional(),
  proactive_enabled: z.boolean().optional(),
  quiet_hours: z.boolean().optional(),
  screen_capture_enabled: z.boolean().optional(),
  ax_control_enabled: z.boolean().optional(),
})
export type SettingsPatch = z.input<typeof SettingsPatch>
/**
 * None of these forms has `distinctId`, so their parse drops it; it is read through `DeviceOwner`.
 */
export const ChoiceOperation = z.discriminatedUnion('op', [
  z.object({ op: z.literal('get_settings') }),
  z.object({ op: z.literal('set_settings'), patch: SettingsPatch }),
  z.object({ op: z.literal('prefs') }),
  z.object({
    op: z.literal('record'),
    intent: z.string().optional(),
    category: z.string().optional(),
    tool_key: z.string().optional(),
    url: z.string().optional(),
    ok: z.boolean().optional(),
  }),
])
export type ChoiceOperation = z.input<typeof ChoiceOperation>
/** "…/save_url" */
export const NewAddress = z.object({ label: text, url: text, project: z.string().optional() })
export type NewAddress = z.input<typeof NewAddress>
/** "…/set_goal" */
export const NewGoal = z.object({
  objective: text,
  steps: z.array(z.object({ text, done: z.boolean() })).optional(),
})
export type NewGoal = z.input<typeof NewGoal>
export interface SettingsReply {
  settings: SettingsPatch
}
export interface ToolsReply {
  tools: Record<string, { tool_key: string; url?: string }>
}
/** "…/urls" */
export interface SavedUrls {
  /** `project` is empty when there is none. */
  urls: (SavedUrl & { project: string })[]
  projects: { name: string; urls: SavedUrl[] }[]
}
/**
 * Has no project of its own: under `projects` the group's name tells it, and the flat `urls` list
 * adds it to each entry.
 */
interface SavedUrl {
  label: string
  url: string
}
/** "…/goal" */
export interface GoalReply {
  goal: UserGoal | null
}
export interface UserGoal {
  objective: string
  status: string
  steps: { text: string; done: boolean }[]
  /** From 0 to `total`. */
  done: number
  total: number
}
