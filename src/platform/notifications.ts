export interface SystemNotification {
  title: string
  body: string
  onClick(): void
}

export interface Notifications {
  /**
   * Posts a notification of the operating system. Returns false when the system has none. The user's own settings
   * may still hide one that was posted.
   */
  show(notification: SystemNotification): boolean
}
