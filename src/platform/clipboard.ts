/** One copied thing, in the forms that it has. */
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
  /** `lossy` when the copied thing also has forms that can't be read. */
  read(): Promise<Clips & { lossy?: boolean }>
  /** Writes all forms as one thing; none empties the clipboard. Files go without the other forms. */
  write(clips: Clips): Promise<void>
}
