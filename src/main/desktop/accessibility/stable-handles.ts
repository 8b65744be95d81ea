import type { Frame } from '../../../shared/desktop/frame.ts'
import { setNewest } from '../../../shared/util/set-newest.ts'
import {
  elementCenter,
  extractPidFromElement,
  type ObservedElement,
  readElementRect,
} from './observed-element.ts'
import { isSignature, type StableHandleRecord, StableHandleRegistry } from './stable-handle-registry.ts'

const MAX_HANDLE_PID_ENTRIES = 8192
const FIND_LIMIT = 10

/** The caller needs a fresh capture, and sends no input before it has one. */
interface CaptureRequired {
  ok: false
  error: 'capture-required'
}

type HandleResolution =
  | CaptureRequired
  | {
      ok: true
      /** Its index in the observed list, if it is in it. */
      index?: number
      rowId?: string
      handleId: string
      label: string
      x?: number
      y?: number
      bbox?: Frame
    }

/** Searches the elements of the application in front. */
type AxFind = (query: {
  text: string
  role?: string
  limit: number
}) => Promise<{ ok: boolean; elements: readonly ObservedElement[] }>

const CAPTURE_REQUIRED: CaptureRequired = { ok: false, error: 'capture-required' }

const labelOf = ({ label }: ObservedElement) => label?.trim() ?? ''

function isOfProcess(element: ObservedElement, pid: number): boolean {
  const owner = extractPidFromElement(element)
  return !pid || !owner || owner === pid
}

/** Whether an element has the handle's native id. Ids of different processes can be equal. */
const hasNativeId = (element: ObservedElement, { pid, nativeId }: StableHandleRecord) =>
  (element.target?.id === nativeId || element.rowId === nativeId) && isOfProcess(element, pid)

/** Whether an element looks like the one that the handle was given to. */
function isAlike(element: ObservedElement, { pid, role, label }: StableHandleRecord): boolean {
  const wanted = role?.toLowerCase()
  const { role: own, tag } = element
  return (
    labelOf(element) === (label?.trim() ?? '') &&
    (!wanted || [own, tag].some((kind) => kind?.toLowerCase() === wanted)) &&
    isOfProcess(element, pid)
  )
}

/** Puts each element's handle at the end of its line in the text that the model reads. */
export function formatAxTextWithHandles(axText: string, elements: readonly ObservedElement[]): string {
  const handles = new Map<number, string>()
  for (const [place, { index = place, handleId }] of elements.entries())
    if (handleId) handles.set(index, handleId)
  if (!axText || handles.size === 0) return axText
  return axText
    .split('\n')
    .map((line) => {
      const handle = handles.get(Number(/^\[(\d+)\]\s/.exec(line)?.[1]))
      return !handle || `${line} `.includes(` id=${handle} `) ? line : `${line} id=${handle}`
    })
    .join('\n')
}

function resolutionOf(
  element: ObservedElement,
  handleId: string,
  record: StableHandleRecord | null,
  index: number | undefined,
): HandleResolution {
  const rowId = element.rowId || element.target?.id || record?.nativeId
  const bbox = readElementRect(element)
  return {
    ok: true,
    ...(index !== undefined && { index }),
    ...(rowId && { rowId }),
    handleId: element.handleId || handleId,
    label: element.label || record?.label || '',
    ...elementCenter(element),
    ...(bbox && { bbox }),
  }
}

/** Assigns handles to captured elements and resolves them later. */
export function createStableHandles(sharedStableHandles = new StableHandleRegistry()) {
  /** The process of each handle, most recently used last. */
  const handlePidIndex = new Map<string, number>()

  function rememberHandlePid(handleId: string, pid: number): void {
    if (handleId && Number.isFinite(pid)) setNewest(handlePidIndex, handleId, pid, MAX_HANDLE_PID_ENTRIES)
  }

  function resolveHandleRecord(
    handleId: string,
    observed: readonly ObservedElement[],
  ): StableHandleRecord | null {
    if (!handleId) return null
    const named = /^sh_(\d+)_/.exec(handleId)?.[1]
    const pids = new Set([
      handlePidIndex.get(handleId),
      named === undefined ? undefined : Number(named),
      ...observed.map(extractPidFromElement),
      0,
    ])
    for (const pid of pids) {
      const record = pid === undefined ? null : sharedStableHandles.resolve(pid, handleId)
      if (record) return record
    }
    return null
  }

  /**
   * Returns the element that has replaced the handle's own. Every row of a list may have a "Delete" button,
   * so the match must be unique and must not have existed beside the original.
   */
  function pickAlike(
    elements: readonly ObservedElement[],
    record: StableHandleRecord,
  ): ObservedElement | undefined {
    const [alike, ...others] = elements.filter((element) => isAlike(element, record))
    if (!alike || others.length > 0) return undefined
    const known = isSignature(record.nativeId) ? undefined : sharedStableHandles.find(record.pid, alike)
    return known && known.firstSeen <= record.lastSeen ? undefined : alike
  }

  /** Returns the index of a handle's element in the observed list, or -1. */
  function findMatchingElementIndex(
    observed: readonly ObservedElement[],
    handleId: string,
    record: StableHandleRecord | null,
  ): number {
    const byHandle = observed.findIndex((element) => element.handleId === handleId)
    if (byHandle >= 0 || !record) return byHandle
    const byId = observed.findIndex((element) => hasNativeId(element, record))
    if (byId >= 0) return byId
    const alike = pickAlike(observed, record)
    return alike ? observed.indexOf(alike) : -1
  }

  function pickHit(hits: readonly ObservedElement[], handleId: string, record: StableHandleRecord) {
    const byId = hits.find((hit) => hit.handleId === handleId || hasNativeId(hit, record))
    // With the limit reached, there may be more that look like it.
    if (byId || hits.length >= FIND_LIMIT) return byId
    return pickAlike(
      hits.filter((hit) => extractPidFromElement(hit) === record.pid),
      record,
    )
  }

  return {
    sharedStableHandles,
    findMatchingElementIndex,
    rememberHandlePid,
    resolveHandleRecord,

    /** Writes a handle, and the process where it is missing, into each element of a capture. */
    registerStableHandlesForCapture(elements: ObservedElement[], fallbackPid = 0): string[] {
      const fallback = Number.isFinite(fallbackPid) && fallbackPid > 0 ? fallbackPid : 0
      const groups = Map.groupBy(elements, (element) => extractPidFromElement(element) ?? fallback)
      for (const [pid, group] of groups) {
        for (const [place, handleId] of sharedStableHandles.registerElements(pid, group).entries()) {
          const element = group[place]!
          element.handleId = handleId
          if (pid > 0) element.pid ??= pid
          rememberHandlePid(handleId, pid)
        }
      }
      return elements.map(({ handleId }) => handleId!)
    },

    /** Finds the element of a handle in the last capture, or else in the application in front. */
    async resolveStableAxHandle(
      asked: string,
      observed: readonly ObservedElement[],
      axFind?: AxFind,
    ): Promise<HandleResolution> {
      const handleId = asked.trim()
      if (!handleId) return CAPTURE_REQUIRED
      const record = resolveHandleRecord(handleId, observed)
      const index = findMatchingElementIndex(observed, handleId, record)
      if (index >= 0) return resolutionOf(observed[index]!, handleId, record, index)
      if (!record?.label || !axFind) return CAPTURE_REQUIRED

      const { label, role } = record
      const query = { text: label, ...(role && { role }), limit: FIND_LIMIT }
      const found = await axFind(query).catch(() => undefined)
      const hit = found?.ok ? pickHit(found.elements, handleId, record) : undefined
      if (!hit) return CAPTURE_REQUIRED
      const shown = hit.index === undefined ? undefined : observed[hit.index]
      return resolutionOf(
        hit,
        handleId,
        record,
        shown && labelOf(shown) === labelOf(hit) ? hit.index : undefined,
      )
    },

    /**
     * Returns the index of an action's target in the observed list. Without a handle, the action's own index
     * is used.
     */
    resolveAxActionHandleTarget(
      input: { handleId?: string | undefined; index?: number | undefined; rowId?: string | undefined },
      observed: readonly ObservedElement[],
    ): CaptureRequired | { ok: true; index: number; rowId?: string } {
      const handleId = input.handleId?.trim()
      if (!handleId)
        return { ok: true, index: Number(input.index), ...(input.rowId && { rowId: input.rowId }) }
      const record = resolveHandleRecord(handleId, observed)
      const index = findMatchingElementIndex(observed, handleId, record)
      const element = observed[index]
      if (!element) return CAPTURE_REQUIRED
      const rowId = input.rowId || element.rowId || element.target?.id || record?.nativeId
      return { ok: true, index, ...(rowId && { rowId }) }
    },
  }
}
