import type { ProjectBridge } from '../shared/projects/bridge.ts'

/** The main process reads no repositories and keeps no roadmaps or plans. */
export const projectBridge: ProjectBridge = {}
