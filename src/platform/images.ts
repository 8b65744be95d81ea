/** A picture that the system itself draws, in the tray or a menu. Other pictures are bytes. */
export interface SystemImage {
  readonly width: number
  readonly height: number
  readonly png: Uint8Array
  /** The system recolours a template to suit its menu bar. */
  readonly template: boolean
}

export interface Images {
  /** Null when the file is missing or is no picture. */
  fromFile(path: string): SystemImage | null
  /** Null when the bytes are no PNG. */
  fromPng(png: Uint8Array, options?: { scaleFactor?: number; template?: boolean }): SystemImage | null
  /** What the system shows for a file or an application, as PNG; null when it has nothing. */
  fileIcon(path: string): Promise<Uint8Array | null>
}
