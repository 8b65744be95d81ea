/** The file of each of Jarn's own pages, by the name under which its window is created. */
export const OWN_PAGES = {
  character: 'index.html',
  connections: 'connections.html',
  'drag-card': 'drag-card.html',
  island: 'island.html',
  onboarding: 'onboarding.html',
  overlay: 'overlay.html',
  'settings-rehearsal': 'settings-rehearsal.html',
  sketch: 'sketch.html',
  stage: 'stage.html',
  'task-view': 'task-view.html',
  'terminal-view': 'terminal-view.html',
  update: 'update.html',
  welcome: 'welcome.html',
} as const

export type PageName = keyof typeof OWN_PAGES

export const EVERY_PAGE = Object.keys(OWN_PAGES) as PageName[]

/** For ops that no page calls yet. */
export const NO_PAGE: readonly PageName[] = []

/** The pages that may start and steer work. */
export const TASK_PAGES: readonly PageName[] = ['character', 'island']

/** The pages on which a user also signs in, makes their choices, grants permissions and speaks. */
export const USER_PAGES: readonly PageName[] = [...TASK_PAGES, 'stage', 'onboarding']
