import { win32 } from 'node:path'
import koffi from 'koffi'
import type { WindowsApi } from '../system/api.ts'
import { readText } from '../system/text.ts'

const QUERY_LIMITED_INFORMATION = 0x1000
const TOKEN_QUERY = 8
const TOKEN_INTEGRITY_LEVEL = 25
const TOKEN_ROOM = 256

/** The lowest value of each level. */
const INTEGRITY_LEVELS = [
  ['system', 0x4000],
  ['high', 0x3000],
  ['medium', 0x2000],
  ['low', 0x1000],
  ['untrusted', 0],
] as const

export type Integrity = (typeof INTEGRITY_LEVELS)[number][0]

export const rankOf = (integrity: Integrity): number =>
  INTEGRITY_LEVELS.find(([name]) => name === integrity)![1]

export interface Program {
  /** The name that Windows shows for it, such as "Google Chrome". */
  name: string
  /** The file's name: "chrome.exe". */
  exe: string
}

export type Processes = ReturnType<typeof createProcesses>

/** What Windows says about processes, none of which has to belong to this user. */
export function createProcesses(api: WindowsApi) {
  /** By path. A program's description is in its file. */
  const names = new Map<string, string>()

  function withProcess<T>(pid: number, read: (process: number) => T): T | undefined {
    const process = api.OpenProcess(QUERY_LIMITED_INFORMATION, 0, pid)
    if (!process) return undefined
    try {
      return read(process)
    } finally {
      api.CloseHandle(process)
    }
  }

  function describe(path: string): string | undefined {
    const size = api.GetFileVersionInfoSizeW(path, null)
    const info = Buffer.alloc(size)
    if (!size || !api.GetFileVersionInfoW(path, 0, size, info)) return undefined
    const value: [bigint | null] = [null]
    const length: [number | null] = [null]
    if (!api.VerQueryValueW(info, '\\VarFileInfo\\Translation', value, length) || !value[0]) return undefined
    const [language, codePage] = koffi.decode(value[0], 'uint16_t', 2) as [number, number]
    const table = [language, codePage].map((part) => part.toString(16).padStart(4, '0')).join('')
    if (!api.VerQueryValueW(info, `\\StringFileInfo\\${table}\\FileDescription`, value, length) || !value[0])
      return undefined
    return koffi.decode.string16(value[0]).trim() || undefined
  }

  function nameOf(path: string): string {
    const known = names.get(path)
    if (known) return known
    const name = describe(path) ?? win32.basename(path, win32.extname(path))
    names.set(path, name)
    return name
  }

  const pathOf = (pid: number): string | undefined =>
    withProcess(pid, (process) =>
      readText((text, room) => {
        const size: [number] = [room]
        return api.QueryFullProcessImageNameW(process, 0, text, size) ? size[0] : 0
      }),
    )

  return {
    /** The program file; undefined when Windows doesn't say. */
    pathOf,
    programOf(pid: number): Program {
      const path = pathOf(pid)
      return path ? { name: nameOf(path), exe: win32.basename(path) } : { name: '', exe: '' }
    },

    /** Undefined when Windows doesn't say, as for processes of the system. */
    integrityOf(pid: number): Integrity | undefined {
      return withProcess(pid, (process) => {
        const token: [number | null] = [null]
        // Only a process with more rights refuses this.
        if (!api.OpenProcessToken(process, TOKEN_QUERY, token) || !token[0]) return 'high'
        try {
          const info = Buffer.alloc(TOKEN_ROOM)
          const needed: [number | null] = [null]
          if (!api.GetTokenInformation(token[0], TOKEN_INTEGRITY_LEVEL, info, TOKEN_ROOM, needed))
            return undefined
          // The level is the last part of the security identifier, which ends the answer.
          const level = info.readUInt32LE(needed[0]! - 4)
          return INTEGRITY_LEVELS.find(([, lowest]) => level >= lowest)?.[0]
        } finally {
          api.CloseHandle(token[0])
        }
      })
    },
  }
}
