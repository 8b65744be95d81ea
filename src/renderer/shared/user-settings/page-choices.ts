import { createUserChoices } from './user-choices.ts'

export type PageChoices = ReturnType<typeof createPageChoices>

/** The account's choices, read and saved through this page's bridge. */
export function createPageChoices({ jarn, jarnModelTier }: Pick<Window, 'jarn' | 'jarnModelTier'>) {
  let model = ''
  jarn.onAuthChanged(() => {
    model = ''
  })
  const resolveIdentity = async () => ((await jarn.getSession()) ? { model } : undefined)
  const choices = createUserChoices({
    vibeMemory: jarn.edge.vibeMemory,
    onAuthChanged: jarn.onAuthChanged,
    resolveIdentity,
    setModelTier: jarnModelTier.set,
    noteModelTier(tier) {
      model = tier
    },
  })
  return { ...choices, resolveIdentity }
}
