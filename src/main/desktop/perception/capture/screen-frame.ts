import type { Rectangle } from '../../../../platform/screen.ts'

/** A picture of one display. */
export interface ScreenFrame {
  /** Base64 without a data URL header; empty when no picture was taken. */
  screenshot: string
  width: number
  height: number
  /** In global points; also present in an empty frame. */
  displayBounds: Rectangle
  /** The picture 32 pixels wide, as BGRA bytes. */
  thumbprint: Uint8Array | null
  displayId?: number
}

export const emptyFrame = (bounds: Rectangle): ScreenFrame => ({
  screenshot: '',
  width: 0,
  height: 0,
  displayBounds: { ...bounds },
  thumbprint: null,
})
