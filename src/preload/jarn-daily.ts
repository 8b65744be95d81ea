import type { NotifySettings } from '../shared/daily/notifications.ts'
import { DAILY_IPC, NOTIFY_IPC } from '../shared/ipc/daily.ts'
import { IPC_DOMAIN } from '../shared/ipc/ipc.ts'
import type { IpcClient } from './client.ts'

export function createJarnDaily({ invokeOp }: IpcClient) {
  const { background } = IPC_DOMAIN
  return {
    quickTimer: (presetId: string, label?: string) =>
      invokeOp(background, DAILY_IPC.timerQuick, presetId, label),
    pomodoro: (action: 'start' | 'skip' | 'stop', options?: { workMin?: number; breakMin?: number }) =>
      invokeOp(background, DAILY_IPC.timerPomodoro, action, options),
    timerState: () => invokeOp(background, DAILY_IPC.timerState),
    notifySettings: () => invokeOp(background, NOTIFY_IPC.getSettings),
    setNotifySettings: (settings: NotifySettings) => invokeOp(background, NOTIFY_IPC.setSettings, settings),
  }
}
