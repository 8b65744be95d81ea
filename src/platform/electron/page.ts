/*
 * Builds the page's end of the messages to and from the main process. An answer carries the number
 * of an announcement sent just before it, and `invoke` holds the result back until that
 * announcement has arrived, so that messages sent earlier are heard first.
 */
import { contextBridge, ipcRenderer, webFrame } from 'electron'
import type { PageEndpoint } from '../page-endpoint.ts'
import { type Answer, BEFORE_ANSWER } from './answer.ts'
import { readBootArguments } from './boot-arguments.ts'

export function createElectronPage(): PageEndpoint {
  let announced = 0
  let next = Promise.withResolvers<void>()
  ipcRenderer.on(BEFORE_ANSWER, (_event, number: number) => {
    announced = number
    next.resolve()
    // A call that waits for number 3 may be woken by 2. It then finds 2 < 3 and waits for this new
    // promise.
    next = Promise.withResolvers()
  })
  return {
    bootArguments: readBootArguments(process.argv),
    systemName: process.platform as PageEndpoint['systemName'],
    async invoke(channel, ...args) {
      // Electron may drop messages to a document that has no root element yet.
      const hearsMessages = document.documentElement !== null
      const { result, number }: Answer = await ipcRenderer.invoke(channel, ...args)
      // Number 0 means that nothing was announced, so the loop ends at once.
      while (hearsMessages && announced < number) await next.promise
      if ('failure' in result) throw new Error(result.failure)
      return result.value
    },
    send: (channel, ...args) => ipcRenderer.send(channel, ...args),
    on(channel, listener) {
      const heard = (_event: unknown, ...args: unknown[]) => listener(...args)
      ipcRenderer.on(channel, heard)
      return () => ipcRenderer.off(channel, heard)
    },
    expose: (name, api) => contextBridge.exposeInMainWorld(name, api),
    fixZoom() {
      const fix = () => webFrame.setZoomFactor(1)
      fix()
      // A document inherits the zoom that its address last had.
      window.addEventListener('DOMContentLoaded', fix)
      webFrame.setVisualZoomLevelLimits(1, 1)
    },
  }
}
