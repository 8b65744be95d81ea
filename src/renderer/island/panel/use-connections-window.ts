import { useEffect, useState } from 'react'

/** Opens and closes the Connections window and follows its visibility. */
export function useConnectionsWindow() {
  const [open, setOpen] = useState(false)
  useEffect(() => window.jarnConnectors.onWindowVisible(setOpen), [])

  function setShown(shown: boolean): void {
    if (shown === open) return
    setOpen(shown)
    void (shown ? window.jarnConnectors.openWindow() : window.jarnConnectors.closeWindow())
  }
  return { open, setShown }
}
