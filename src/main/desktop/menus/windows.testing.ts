import type { DesktopWindow } from '../../../shared/ipc/windows.ts'

/** Rows of a window list, the front-most first. */
export const windowRows = (...rows: Partial<DesktopWindow>[]): DesktopWindow[] =>
  rows.map((row, at) => ({
    app: 'Notes',
    bundle: 'com.apple.Notes',
    pid: 7,
    id: at + 1,
    title: '',
    display: 1,
    z: at,
    onScreen: true,
    x: 0,
    y: 0,
    w: 800,
    h: 600,
    ...row,
  }))
