/*
 * Extends the settings of the real service with the practice ones, and gives defaults for all but
 * port and folder, which the caller must choose.
 */
import { SERVICE_DEFAULTS, type ServiceSettings } from '../../service/settings.ts'

export interface PracticeSettings extends ServiceSettings {
  analyticsKey: string
  errorReportKey: string
  /** Plays the cloud service that runs background tasks as sessions. */
  cloudAgents: boolean
}

export const DEFAULT_SETTINGS: Omit<PracticeSettings, 'port' | 'folder'> = {
  ...SERVICE_DEFAULTS,
  confirmMail: true,
  providers: ['google', 'apple'],
  analyticsKey: 'jarn-practice-analytics-key',
  errorReportKey: 'jarn_practice_error_key',
  cloudAgents: false,
}
