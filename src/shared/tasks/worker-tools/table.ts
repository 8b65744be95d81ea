import { browser } from './browser.ts'
import { agentSessions, callTool, delegateResearch, findTools, webSearch } from './lookups.ts'
import { listFiles, readFile, runCommand, search, writeFile } from './project.ts'
import { simulator } from './simulator.ts'
import { terminal } from './terminal.ts'
import { askUser, planStep } from './user.ts'
import { window } from './window.ts'
import type { WorkerToolText } from './worker-tool.ts'

/** Every tool of a background worker's own. The model is told only about those that its run offers. */
export const WORKER_TOOLS = {
  list_files: listFiles,
  read_file: readFile,
  search,
  write_file: writeFile,
  run_command: runCommand,
  terminal,
  browser,
  simulator,
  window,
  web_search: webSearch,
  delegate_research: delegateResearch,
  agent_sessions: agentSessions,
  find_tools: findTools,
  call_tool: callTool,
  plan_step: planStep,
  ask_user: askUser,
} satisfies Record<string, WorkerToolText>

export type WorkerToolName = keyof typeof WORKER_TOOLS

export const isWorkerToolName = (name: string): name is WorkerToolName => Object.hasOwn(WORKER_TOOLS, name)
