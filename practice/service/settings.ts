import { SERVICE_DEFAULTS, type ServiceSettings } from '../../service/settings.ts'

export interface PracticeSettings extends ServiceSettings {
  analyticsKey: string
  errorReportKey: string
}

export const DEFAULT_SETTINGS: Omit<PracticeSettings, 'port' | 'folder'> = {
  ...SERVICE_DEFAULTS,
  confirmMail: true,
  analyticsKey: 'jarn-practice-analytics-key',
  errorReportKey: 'jarn_practice_error_key',
}
