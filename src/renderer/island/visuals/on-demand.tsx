import { type ComponentType, useEffect, useState } from 'react'

/**
 * A view whose code is loaded when it is first drawn. Unlike `lazy`, it appears as soon as the code is there:
 * Suspense holds content back for up to 300 ms after a fallback.
 */
export function onDemand<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, at module level
  return function OnDemand(props: Props) {
    // Started while rendering, so that the code loads during the layout of the rest of the answer.
    const [loading] = useState(load)
    const [loaded, setLoaded] = useState<{ View: ComponentType<Props> }>()
    useEffect(() => {
      loading.then(
        (View) => setLoaded({ View }),
        (error) => console.warn('[answer] a view could not be loaded', error),
      )
    }, [loading])
    return loaded ? <loaded.View {...props} /> : null
  }
}
