import { contextBridge, ipcRenderer, webFrame } from 'electron'
import type { PageEndpoint } from '../page-endpoint.ts'
import { readBootArguments } from './boot-arguments.ts'
import type { Answer } from './messages.ts'

export function createElectronPage(): PageEndpoint {
  return {
    bootArguments: readBootArguments(process.argv),
    systemName: process.platform as PageEndpoint['systemName'],
    async invoke(channel, ...args) {
      const answer: Answer = await ipcRenderer.invoke(channel, ...args)
      if ('failure' in answer) throw new Error(answer.failure)
      return answer.value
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
