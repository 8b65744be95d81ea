import { useEffect, useState } from 'react'

/** Opens and closes the Connections window and follows its visibility. */
export function useConnectionsWindow() {
  const [open, setOpen] = useState(false)
  useEffect(() => window.jarnConnectors.onWindowVisible(setOpen), [])

  function setShown(shown: boolean): void {
    if (shown === open) return
    setOpen(shown)
    if (shown) return void window.jarnConnectors.openWindow()
    // With the window the keyboard would leave Jarn, and the island would retract.
    void window.jarnIsland.nudgeFocus(true)
    void window.jarnConnectors.closeWindow()
  }
  return { open, setShown }
}
