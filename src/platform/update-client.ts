export interface UpdateRelease {
  version?: string
  /** Present after a download. */
  downloadedFile?: string
  [field: string]: unknown
}

export interface UpdateEvents {
  'update-available': (release: UpdateRelease) => void
  'download-progress': (progress: { percent: number }) => void
  'update-downloaded': (release: UpdateRelease) => void
  error: (error: Error & { code?: string }) => void
  /** The client's log messages. */
  note: (level: 'log' | 'warn', message: string) => void
  /** The application is about to quit in order to install. */
  'quitting-to-install': () => void
}

/** The client of the update feed. It downloads and installs; the caller decides what may be installed. */
export interface UpdateClient {
  autoDownload: boolean
  autoInstallOnQuit: boolean
  /** Rejects when the check failed. */
  check(): Promise<void>
  /** Throws when the download can't start. Later failures also arrive as the error event. */
  download(): Promise<void>
  /** Where downloads are kept until they are installed. */
  downloadFolder(): string
  quitAndInstall(): void
  /** Arms the installation at quit, where the system needs that. */
  armInstallOnQuit(): void
  /**
   * Sets the signature check for a downloaded Windows installer. It returns a reason to refuse, or null to
   * accept.
   */
  verifyInstaller(check: (publishers: string[], path: string) => Promise<string | null>): void
  on<E extends keyof UpdateEvents>(event: E, listener: UpdateEvents[E]): () => void
  emit<E extends keyof UpdateEvents>(event: E, ...args: Parameters<UpdateEvents[E]>): void
}
