import type { SkillBuildReply } from '../backend/protocol/skill-builder.ts'
import type { SkillRow } from '../backend/protocol/tables.ts'

export const SKILLS_IPC = {
  list: 'jarn:skills:list',
  create: 'jarn:skills:create',
  update: 'jarn:skills:update',
  remove: 'jarn:skills:remove',
  setActive: 'jarn:skills:setActive',
  build: 'jarn:skills:build',
  pickFile: 'jarn:skills:pickFile',
} as const

/** A skill as the pages see it. */
export type ListedSkill = Omit<SkillRow, 'user_id'>

/** "http-" and the status, when the service refused. */
export type SkillError =
  'missing-fields' | 'missing-id' | 'signed-out' | 'timeout' | 'exception' | `http-${number}`

export type SkillResult<Fields = object> = ({ ok: true } & Fields) | { ok: false; error: SkillError }

export interface NewSkillText {
  name: string
  description: string
  content: string
}

export interface SkillBuildStep {
  /** What the user asks for, or their answer to the builder. */
  description?: string
  buildId?: string
  finalize?: boolean
}

export interface SkillBuild {
  buildId: string
  /** "ask" while the builder wants to know more. */
  action: 'ask' | 'finalize'
  message: string
  skill?: NonNullable<SkillBuildReply['skill']>
  /** Short lines on what the builder settled. */
  thoughts?: string[]
}

declare module './ipc.ts' {
  interface MemoryOps {
    /** The active and the paused ones, newest first. Empty when signed out; rejects when they can't be read. */
    [SKILLS_IPC.list]: () => ListedSkill[]
    [SKILLS_IPC.create]: (skill: NewSkillText) => SkillResult<{ skill?: SkillRow }>
    /** Changes only the fields that are present. */
    [SKILLS_IPC.update]: (change: { id: string } & Partial<NewSkillText>) => SkillResult
    [SKILLS_IPC.remove]: (skill: { id: string }) => SkillResult
    [SKILLS_IPC.setActive]: (skill: { id: string; active: boolean }) => SkillResult
    [SKILLS_IPC.build]: (step: SkillBuildStep) => SkillResult<SkillBuild>
    /** Null when the user cancels. */
    [SKILLS_IPC.pickFile]: () => { name: string; content: string } | null
  }
}
