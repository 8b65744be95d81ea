export interface LoginItemSettings {
  openAtLogin: boolean
  /** As the system words it; absent where it gives none. */
  status?: string
  wasOpenedAtLogin: boolean
}

export interface LoginItem {
  /** Throws when the system can't tell. */
  read(): LoginItemSettings
  /** Throws when the system refuses. */
  write(openAtLogin: boolean): void
}
