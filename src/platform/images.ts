/** A picture that the system itself draws, in the tray or a menu. Other pictures are bytes. */
export interface SystemImage {
  readonly width: number
  readonly height: number
  readonly png: Uint8Array
  /** The system recolours a template to suit its menu bar. */
  readonly template: boolean
}

export interface Images {
  /** Returns null when the file is missing or is not an image. */
  fromFile(path: string): SystemImage | null
  /** Returns null when the bytes are not a PNG. */
  fromPng(png: Uint8Array, options?: { scaleFactor?: number; template?: boolean }): SystemImage | null
  /** Returns the system's icon for a file or an application as PNG, or null. */
  fileIcon(path: string): Promise<Uint8Array | null>
}
