export interface SystemNotification {
  title: string
  body: string
  onClick(): void
}

export interface Notifications {
  /**
   * Posts a notification of the operating system. Resolves false when the system has none or refuses this one. The
   * user's own settings may still hide one that was posted.
   */
  show(notification: SystemNotification): Promise<boolean>
}
