/** The persistent modes, by command name. Their files are loaded on demand. */
export const LASTING_MODES: Record<string, () => Promise<{ run(args: string[]): Promise<void> }>> = {
  daemon: () => import('./daemon.ts'),
  serve: () => import('./serve.ts'),
  eyes: () => import('./eyes.ts'),
  control: () => import('./control.ts'),
  'focus-guard': () => import('./focus-guard.ts'),
  watch: () => import('./watch.ts'),
  watchbounds: () => import('./watch-bounds.ts'),
  textbounds: () => import('./text-bounds.ts'),
  'ptt-monitor': () => import('./ptt-monitor.ts'),
  knock: () => import('./knock.ts'),
  'observe-server': () => import('./observe-server.ts'),
  // The only system tool that keeps running.
  '--tool': () => import('../../simulator/xcodebuild.ts'),
}
