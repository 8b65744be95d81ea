import type { DockIcon } from '../../../../platform/application.ts'

/** Shows Jarn in the Dock while the setup is an ordinary window, so that the user finds it behind the others. */
export function createSetupDockIcon(icon: DockIcon | undefined) {
  let isShown = false
  return {
    showDockForSetup(): void {
      if (!icon || isShown) return
      try {
        if (icon.isVisible()) return
        isShown = true
        icon.show().catch(() => {})
      } catch (error) {
        console.warn('[jarn-stage] showing the Dock icon failed:', error)
      }
    },
    /** Leaves an icon alone that was there before. */
    hideDockAfterSetup(): void {
      if (isShown) icon?.hide()
      isShown = false
    },
  }
}
