export interface LoginItemSettings {
  openAtLogin: boolean
  /** The system's own status text, where it has one. */
  status?: string
  wasOpenedAtLogin: boolean
}

export interface LoginItem {
  /** Throws when the system can't report the setting. */
  read(): LoginItemSettings
  /** Throws when the system refuses. */
  write(openAtLogin: boolean): void
}
