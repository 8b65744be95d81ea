/*
 * Manages the user's skills through request channels of the memory domain. It has no change event,
 * so a page that needs the new state after an edit has to ask again.
 */
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import { type NewSkillText, SKILLS_IPC, type SkillBuildStep } from '../shared/ipc/skills.ts'
import type { IpcClient } from './client.ts'

/** The user's own instructions for kinds of work. */
export function skillMembers({ invokeOp }: IpcClient) {
  const { memory } = IPC_DOMAIN
  return {
    getSkills: () => invokeOp(memory, SKILLS_IPC.list),
    createSkill: (skill: NewSkillText) => invokeOp(memory, SKILLS_IPC.create, skill),
    updateSkill: (change: { id: string } & Partial<NewSkillText>) =>
      invokeOp(memory, SKILLS_IPC.update, change),
    // The id is wrapped in an object, as the update and setActive channels also carry theirs.
    deleteSkill: (id: string) => invokeOp(memory, SKILLS_IPC.remove, { id }),
    setSkillActive: (id: string, active: boolean) => invokeOp(memory, SKILLS_IPC.setActive, { id, active }),
    buildSkill: (step: SkillBuildStep) => invokeOp(memory, SKILLS_IPC.build, step),
    pickSkillFile: () => invokeOp(memory, SKILLS_IPC.pickFile),
  }
}
