import { useEffect, useState } from 'react'
import { optionalBridge } from '../../not-yet/island-bridge.ts'

/** Opens and closes the Connections window and follows its visibility. */
export function useConnectionsWindow() {
  const [open, setOpen] = useState(false)
  const { jarnConnectors } = optionalBridge()
  useEffect(() => jarnConnectors?.onWindowVisible?.(setOpen), [jarnConnectors])

  function setShown(shown: boolean): void {
    if (shown === open) return
    setOpen(shown)
    if (shown) jarnConnectors?.openWindow?.()
    else jarnConnectors?.closeWindow?.()
  }
  return { available: jarnConnectors?.openWindow !== undefined, open, setShown }
}
