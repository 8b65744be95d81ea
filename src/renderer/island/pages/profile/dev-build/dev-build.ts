import { useEffect, useState } from 'react'
import { useFetched } from '../../rows/use-fetched.ts'

/** Whether this is a development build, and whether its backend is not the production one. Both are false until known. */
export function useDevBuild() {
  const { value } = useFetched(window.jarn.getConfig, null)
  const isDevBuild = value?.devBuild === true
  return { isDevBuild, isTestBackend: isDevBuild && value.supabaseEnv !== 'prod' }
}

/** Whether the notch shows the "DEV" chip, and the function that changes it. */
export function useDevBadge() {
  const { getDevBadge, setDevBadge, onDevBadgeChanged } = window.jarnIsland
  const { value: isShown, isLoading, set } = useFetched(getDevBadge, true)
  const [isSaving, setIsSaving] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the bridge stays the same
  useEffect(() => onDevBadgeChanged((show) => set(show === true)), [])

  async function change(show: boolean): Promise<void> {
    setIsSaving(true)
    set(show)
    await setDevBadge(show).then(
      (stored) => set(stored.show),
      () => set(!show),
    )
    setIsSaving(false)
  }
  return { isShown, isLoading, isSaving, change: (show: boolean) => void change(show) }
}
