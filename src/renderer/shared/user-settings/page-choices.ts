import { createUnsavedSettings } from './unsaved-settings.ts'
import { createUserChoices } from './user-choices.ts'
import type { UserSettings } from './user-settings.ts'

export type PageChoices = ReturnType<typeof createPageChoices>

/** The account's choices, read and saved through this page's bridge. */
export function createPageChoices({
  jarn,
  jarnModelTier,
  localStorage: storage,
}: Pick<Window, 'jarn' | 'jarnModelTier' | 'localStorage'>) {
  const unsaved = createUnsavedSettings(storage)
  const accountId = async () => (await jarn.getSession().catch(() => null))?.userId ?? ''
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

  /** Returns false when the backend did not store the change. It then holds on this computer, and is sent again. */
  async function saveUserSettings(change: Partial<UserSettings>): Promise<boolean> {
    const account = await accountId()
    unsaved.note(account, change)
    const isSaved = await choices.saveUserSettings(change)
    if (isSaved) unsaved.saved(account, change)
    return isSaved
  }

  return {
    ...choices,
    resolveIdentity,
    saveUserSettings,
    /** Returns undefined while the account's settings are unknown. */
    async fetchUserSettings(): Promise<UserSettings | undefined> {
      const [settings, account] = await Promise.all([choices.fetchUserSettings(), accountId()])
      const held = settings && account ? unsaved.of(account) : {}
      if (Object.keys(held).length > 0) void saveUserSettings(held)
      return settings && { ...settings, ...held }
    },
  }
}
