import type { DomFrame } from './contract.ts'

interface DriverTab {
  tabId: string
  url: string
  title: string
}

/** The commands in which the two debugging protocols differ. Each rejects on failure. */
export interface Driver {
  isConnected(): boolean
  close(): Promise<void>
  /** The tab that the endpoint belongs to, if it belongs to one. */
  ownTab(): Promise<string | undefined>
  tabs(): Promise<DriverTab[]>
  /** The top frame first. Its id is that of the tab. */
  frames(tabId: string): Promise<DomFrame[]>
  /** Returns the text that the expression evaluates to. */
  evaluate(tabId: string, frameId: string, expression: string): Promise<string>
  /** Opens a blank tab and returns its id. */
  createTab(options: { background: boolean; beside?: string }): Promise<string>
  navigate(tabId: string, url: string): Promise<void>
  activate(tabId: string): Promise<void>
}
