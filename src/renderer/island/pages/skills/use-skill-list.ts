/*
 * Holds the fetched skills and keeps the copy on screen in step with what is stored. `add` and
 * `update` are called after storing: they change the copy at once, then show a toast and reload.
 * `toggleSkill` goes the other way, changing the copy first and undoing it if storing fails.
 * `remove` just drops the row from the copy.
 */
import type { ListedSkill } from '../../../../shared/ipc/skills.ts'
import { useFetched } from '../rows/use-fetched.ts'
import { dashToaster } from '../toaster.ts'

export type SkillList = ReturnType<typeof useSkillList>

/** The user's skills, newest first. */
export function useSkillList() {
  const list = useFetched<ListedSkill[]>(window.jarn.getSkills, [])

  function change(id: string, fields: Partial<ListedSkill>): void {
    list.set((skills) => skills.map((skill) => (skill.id === id ? { ...skill, ...fields } : skill)))
  }

  function saved(): void {
    dashToaster.success('Skill saved.')
    list.reload()
  }

  return {
    skills: list.value,
    isLoading: list.isLoading,
    isUnavailable: list.isUnavailable,

    /** Shows a skill that has just been stored. */
    add(skill: ListedSkill | undefined): void {
      // Without a skill in the reply, the reload in `saved` has to bring it.
      if (skill) list.set((skills) => [skill, ...skills])
      saved()
    },
    /** Shows a change that has just been stored. */
    update(id: string, fields: Partial<ListedSkill>): void {
      change(id, fields)
      saved()
    },
    remove: (id: string) => list.set((skills) => skills.filter((skill) => skill.id !== id)),

    async toggleSkill({ id, status }: ListedSkill): Promise<void> {
      const active = status === 'paused'
      change(id, { status: active ? 'active' : 'paused' })
      // A rejected call counts as not stored, the same as a reply that is not ok.
      const isStored = await window.jarn.setSkillActive(id, active).then(
        ({ ok }) => ok,
        () => false,
      )
      // Puts back the status alone, so other fields changed in the meantime survive.
      if (!isStored) change(id, { status })
    },
  }
}
