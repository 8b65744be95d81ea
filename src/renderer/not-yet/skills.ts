import type { SavedSkill } from '../../shared/ranking/relevant-skills.ts'

/** The user has no skills. */
export const getSkills = async (): Promise<SavedSkill[]> => []
