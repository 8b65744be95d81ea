/** One clipboard entry in all its formats. */
export interface Clips {
  text?: string
  html?: string
  rtf?: string
  /** PNG. */
  image?: Uint8Array
  /** Paths of copied files. */
  files?: string[]
}

export interface Clipboard {
  readText(): Promise<string>
  writeText(text: string): Promise<void>
  /** `lossy` is set when the entry also has formats that can't be read. */
  read(): Promise<Clips & { lossy?: boolean }>
  /** Writes all formats as one entry; none clears the clipboard. Files are written without the other formats. */
  write(clips: Clips): Promise<void>
  /** Whether the program that copied the entry asks others not to keep it. Only on Windows. */
  isConcealed?(): Promise<boolean>
}
