/*
 * Reports which processes record sound, by asking CoreAudio for its processes and keeping those
 * whose input runs. Each recorder's pid is joined with its ancestors from one run of `ps`, so a
 * recording child process can be traced to the app above it. Without a process list, the answer is
 * only whether the chosen input device is in use.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { MicrophoneUse } from '../../program/back.ts'
import type { Ref } from '../system/functions.ts'
import type { Objects } from '../system/objects.ts'
import { AUDIO_SYSTEM, type AudioObjects, INPUT_DEVICE } from './audio-objects.ts'

const [BUNDLE_ID, IS_RECORDING] = [0x70626964, 0x70697269]
const IS_USED = 0x676f6e65
/** The system's own listener for spoken commands can record all the time. */
const SPEECH_SERVICE = 'com.apple.CoreSpeech'
const PS_MS = 1000

/** The parent of each process. */
async function readParents(): Promise<Map<number, number>> {
  const listing = await promisify(execFile)('/bin/ps', ['-axo', 'pid=,ppid='], { timeout: PS_MS })
  // A line such as "  501     1" becomes [501, 1]. The empty text after the last line break
  // becomes the key 0 without a parent, which does no harm because `ancestorsOf` stops at 0.
  return new Map(
    listing.stdout.split('\n').map((line) => line.trim().split(/\s+/).map(Number) as [number, number]),
  )
}

function ancestorsOf(pid: number, parents: ReadonlyMap<number, number>): number[] {
  const found: number[] = []
  // With the parents 900 → 500 → 1 → 0, the ancestors of 900 are [500, 1]. The walk ends at 0, at
  // an unknown pid or at a repeated one, so a loop in the map can't hang it.
  for (let each = parents.get(pid); each && !found.includes(each); each = parents.get(each)) found.push(each)
  return found
}

/** Tells which processes record, by CoreAudio. */
export function createMicrophoneUse(
  { read, numberOf, processes }: AudioObjects,
  objects: Objects,
  parentsOf = readParents,
): MicrophoneUse {
  const bundleOf = (process: number) =>
    objects.release(() => {
      const ref = read(process, BUNDLE_ID)?.readBigUInt64LE()
      return ref ? objects.textOf(objects.own(ref as Ref)) : undefined
    })

  return async () => {
    // The list also has those that use another microphone than the chosen one.
    const list = processes()
    if (!list) {
      const device = numberOf(AUDIO_SYSTEM, INPUT_DEVICE)
      const isUsed = device !== undefined && numberOf(device, IS_USED) === 1
      return isUsed ? { device: true } : { device: false, recorders: [] }
    }
    const recording = list.filter(
      ({ object }) => numberOf(object, IS_RECORDING) === 1 && bundleOf(object) !== SPEECH_SERVICE,
    )
    // `ps` runs only when something records. If it fails or takes too long, the recorders are
    // still reported, with empty lists of ancestors.
    const parents =
      recording.length > 0 ? await parentsOf().catch(() => new Map<number, number>()) : new Map()
    const recorders = recording.flatMap(({ pid }) =>
      pid ? [{ pid, ancestors: ancestorsOf(pid, parents) }] : [],
    )
    return { device: recorders.length > 0, recorders }
  }
}
