import { useEffect, useState } from 'react'

/** Icons by app name, path or bundle id, for the life of the page. Null records an app without one. */
const appIconMemo = new Map<string, string | null>()

async function loadAppIcon(key: string): Promise<string | null> {
  const name = key.trim()
  if (!name) return null
  const known = appIconMemo.get(name)
  if (known !== undefined) return known
  const icon = (await window.jarn.getAppIcon(name).catch(() => null)) || null
  appIconMemo.set(name, icon)
  return icon
}

/** Returns the app's icon address, or null while it loads and when the app has none. */
export function useAppIcon(key: string | undefined): string | null {
  const name = key?.trim() ?? ''
  const [loaded, setLoaded] = useState<{ name: string; icon: string | null }>()
  useEffect(() => {
    if (!name) return
    let current = true
    void loadAppIcon(name).then((icon) => current && setLoaded({ name, icon }))
    return () => {
      current = false
    }
  }, [name])
  return loaded?.name === name ? loaded.icon : (appIconMemo.get(name) ?? null)
}
