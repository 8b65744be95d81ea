import { type ComponentType, useEffect, useState } from 'react'

/**
 * A view whose code is loaded when it is first drawn. Unlike `lazy`, it appears as soon as the code is there:
 * Suspense holds content back for up to 300 ms after a fallback.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, at module level
  return function OnDemand(props: Props) {
    const [loaded, setLoaded] = useState<{ View: ComponentType<Props> }>()
    useEffect(() => {
      load().then(
        (View) => setLoaded({ View }),
        (error) => console.warn('[answer] a view could not be loaded', error),
      )
    }, [])
    return loaded ? <loaded.View {...props} /> : null
  }
}
