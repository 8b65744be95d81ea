import { type ComponentType, useLayoutEffect, useSyncExternalStore } from 'react'
import { overlays } from './overlays.ts'
import { ToastRegion } from './toast-region.tsx'
import type { Toaster } from './toaster.ts'

interface OverlayProps {
  data: unknown
  /** Takes the overlay away. */
  close(): void
}

const TYPES: Record<string, ComponentType<OverlayProps>> = {
  toasts: ({ data }) => <ToastRegion toaster={data as Toaster} />,
}

/** Renders what code has put over the page, each by its type. Toasts need no region of their own in such a page. */
export function OverlayHost({ types = {} }: { types?: Record<string, ComponentType<OverlayProps>> }) {
  useLayoutEffect(overlays.attachHost, [])
  return useSyncExternalStore(overlays.subscribe, overlays.entries).map(({ id, type, data }) => {
    const Overlay = types[type] ?? TYPES[type]
    return Overlay && <Overlay key={id} data={data} close={() => overlays.unmount(id)} />
  })
}
