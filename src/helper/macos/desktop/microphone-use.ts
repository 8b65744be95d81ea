import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { MicrophoneUse } from '../../program/back.ts'
import type { MacSystem, Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'

const SYSTEM = 1
const GLOBAL = 0x676c6f62
const PROCESSES = 0x70727323
const INPUT_DEVICE = 0x64496e20
const [PROCESS_ID, BUNDLE_ID, IS_RECORDING] = [0x70706964, 0x70626964, 0x70697269]
const IS_USED = 0x676f6e65
/** Which thread brings CoreAudio its news. */
const RUN_LOOP = 0x726e6c70
/** The system's own listener for spoken commands can record all the time. */
const SPEECH_SERVICE = 'com.apple.CoreSpeech'
const PS_MS = 1000

/** The parent of each process. */
async function readParents(): Promise<Map<number, number>> {
  const listing = await promisify(execFile)('/bin/ps', ['-axo', 'pid=,ppid='], { timeout: PS_MS })
  return new Map(
    listing.stdout.split('\n').map((line) => line.trim().split(/\s+/).map(Number) as [number, number]),
  )
}

function ancestorsOf(pid: number, parents: ReadonlyMap<number, number>): number[] {
  const found: number[] = []
  for (let each = parents.get(pid); each && !found.includes(each); each = parents.get(each)) found.push(each)
  return found
}

/** Tells which processes record, by CoreAudio. */
export function createMicrophoneUse(
  { functions: mac }: Pick<MacSystem, 'functions'>,
  objects: Objects,
  parentsOf = readParents,
): MicrophoneUse {
  /** Undefined where this version of the system has no such property. */
  function read(object: number, selector: number): Buffer | undefined {
    const address = Uint32Array.of(selector, GLOBAL, 0)
    const size = new Uint32Array(1)
    if (mac.AudioObjectGetPropertyDataSize(object, address, 0, null, size) !== 0) return undefined
    const data = Buffer.alloc(size[0]!)
    if (data.length === 0) return data
    if (mac.AudioObjectGetPropertyData(object, address, 0, null, size, data) !== 0) return undefined
    return data.subarray(0, size[0])
  }
  const numberOf = (object: number, selector: number) => read(object, selector)?.readUInt32LE()

  const bundleOf = (process: number) =>
    objects.release(() => {
      const ref = read(process, BUNDLE_ID)?.readBigUInt64LE()
      return ref ? objects.textOf(objects.own(ref as Ref)) : undefined
    })

  let hasThread = false
  /** The main thread has no run loop, by which CoreAudio would learn of changes. Without one, it uses its own thread. */
  function giveThread(): void {
    if (hasThread) return
    hasThread = true
    const noRunLoop = new BigUint64Array(1)
    mac.AudioObjectSetPropertyData(SYSTEM, Uint32Array.of(RUN_LOOP, GLOBAL, 0), 0, null, 8, noRunLoop)
  }

  return async () => {
    giveThread()
    // The list also has those that use another microphone than the chosen one.
    const list = read(SYSTEM, PROCESSES)
    if (!list) {
      const device = numberOf(SYSTEM, INPUT_DEVICE)
      const isUsed = device !== undefined && numberOf(device, IS_USED) === 1
      return isUsed ? { device: true } : { device: false, recorders: [] }
    }
    const processes = Array.from({ length: list.length / 4 }, (_, at) => list.readUInt32LE(4 * at))
    const recording = processes.filter(
      (each) => numberOf(each, IS_RECORDING) === 1 && bundleOf(each) !== SPEECH_SERVICE,
    )
    const parents =
      recording.length > 0 ? await parentsOf().catch(() => new Map<number, number>()) : new Map()
    const recorders = recording.flatMap((each) => {
      const pid = numberOf(each, PROCESS_ID)
      return pid ? [{ pid, ancestors: ancestorsOf(pid, parents) }] : []
    })
    return { device: recorders.length > 0, recorders }
  }
}
