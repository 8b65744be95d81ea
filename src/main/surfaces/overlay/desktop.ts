import type { Display, Rectangle } from '../../../platform/screen.ts'
import type { GuideElement } from '../../../shared/desktop/guide-element.ts'
import type { DesktopWindow } from '../../../shared/ipc/windows.ts'

export interface NamedApp {
  name: string
  bundle: string
}

/** What the overlay reads of other apps. */
export interface OverlayDesktop {
  /** The name is empty when the read fails. */
  frontApp(): Promise<NamedApp>
  lastUserApp(): NamedApp | null
  isJarnApp(name: string, bundle: string): boolean
  /** A fresh list, from front to back. */
  listWindows(): Promise<readonly DesktopWindow[]>
  /** Empty for an app that is no browser. */
  frontTabUrl(app: string): Promise<string>
  readElements(window: NamedApp & { pid: number }): Promise<{ elements: GuideElement[]; partial: boolean }>
  /** The rows of the last observation, which a model names by index. */
  lastElements(): readonly GuideElement[]
  /** The bounds of the display whose screenshot a model saw last. */
  screenshotFrame(): Rectangle | null
  lastSynthInputAt(): number
  /** `screenshot` is a base64 JPEG, and empty when the capture failed. */
  captureScreenJpeg(options: {
    display: Display
    maxWidth: number
    quality: number
  }): Promise<{ screenshot: string }>
  imageSize(image: Uint8Array): { width: number; height: number } | null | undefined
  runHelper(
    args: readonly string[],
    options: { timeout: number; maxBuffer: number; input?: string },
  ): Promise<{ stdout: string }>
}
