import type { NewSkillText, SkillResult } from '../../../../shared/ipc/skills.ts'
import { looksSecret } from '../../../../shared/memory/looks-secret.ts'
import { textOr } from '../../../../shared/util/json.ts'
import type { LoopTool } from '../../loop/tool-contract.ts'

export type SaveSkill = (skill: NewSkillText) => Promise<SkillResult>

/** Adds the action that keeps the user's rules for a kind of work, which plans for such asks then get. */
export const withSkills = (memoryTool: LoopTool, saveSkill: SaveSkill): LoopTool => ({
  ...memoryTool,
  async run(context) {
    const { action, text = '', input } = context.step
    if (action !== 'save_skill') return memoryTool.run(context)
    const name = textOr(input.name, '').trim()
    if (!name || !text.trim())
      return { ok: false, error: 'bad_input', out: 'save_skill needs the rules in text, and name in input' }
    const description = textOr(input.when, name)
    if ([name, description, text].some(looksSecret))
      return {
        ok: false,
        error: 'secret',
        out: 'the rules hold a password or key, which a skill never keeps',
      }
    const result = await saveSkill({ name, description, content: text })
    return result.ok
      ? { ok: true, out: `the skill "${name}" is saved, and listed under Skills` }
      : { ok: false, error: result.error, out: 'the skill could not be saved; nothing changed' }
  },
})
