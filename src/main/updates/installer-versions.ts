/*
 * Reads the product and file versions from a Windows installer and compares them with the feed.
 * The path leads from the DOS header to the PE header, then to the optional header, which locates
 * the resources, and to the section table, which maps memory addresses to file positions. The
 * version block found in the resource tree goes to parseVersionInfo. Helpers may throw on damaged
 * input, because readInstallerVersions turns every error into null.
 */
import { type FileHandle, open } from 'node:fs/promises'
import type { VersionCheckResult } from './mac-bundle.ts'
import { type InstallerVersions, parseVersionInfo } from './version-resource.ts'
import { isNewerVersion } from './versions.ts'

const RT_VERSION = 16
/** More than any installer needs for its icons and texts. */
const MAX_RSRC_BYTES = 16 * 1024 * 1024
const MAX_SECTIONS = 96
const SECTION_BYTES = 40
/**
 * Compared and divided as a plain number, since JavaScript's bit operators work on signed 32-bit
 * values and would make this bit negative.
 */
const TOP_BIT = 0x8000_0000
/** Where the data directories begin in the optional header, by its magic: 32-bit and 64-bit programs. */
const DIRECTORIES_AT = new Map([
  [0x10b, 96],
  [0x20b, 112],
])

interface ResourceEntry {
  /** Undefined for an entry with a name. */
  id: number | undefined
  isDirectory: boolean
  /**
   * Counted from the start of the resources, with the top bit already removed.
   */
  offset: number
}

async function createReader(file: FileHandle) {
  const { size } = await file.stat()
  return async (position: number, length: number): Promise<Buffer> => {
    // Tested before the buffer is allocated, so a length taken from a damaged header cannot claim
    // memory beyond the file's size.
    if (position + length > size) throw new Error('out of range')
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
    if (bytesRead !== length) throw new Error('short read')
    return buffer
  }
}

function readDirectory(resources: Buffer, at: number): ResourceEntry[] {
  // Named and numbered entries are counted separately but stored in one list of 8-byte items after
  // the 16-byte header. Three entries at offset 0 therefore need 40 bytes.
  const count = resources.readUInt16LE(at + 12) + resources.readUInt16LE(at + 14)
  if (at + 16 + count * 8 > resources.length) throw new Error('bad directory')
  return Array.from({ length: count }, (_, index) => {
    const name = resources.readUInt32LE(at + 16 + index * 8)
    // The top bit tells the two kinds of target apart: 0x80000030 is a directory at 0x30, while
    // 0x30 alone is a data entry there.
    const target = resources.readUInt32LE(at + 20 + index * 8)
    return {
      id: name >= TOP_BIT ? undefined : name,
      isDirectory: target >= TOP_BIT,
      offset: target % TOP_BIT,
    }
  })
}

/** Where the version resource lies: its address in memory and its size. */
function findVersionResource(resources: Buffer): { address: number; size: number } | undefined {
  // The levels are: type, name, language.
  const type = readDirectory(resources, 0).find(({ id, isDirectory }) => id === RT_VERSION && isDirectory)
  // The first name and then the first language are taken; others are ignored.
  const name = type && readDirectory(resources, type.offset).find(({ isDirectory }) => isDirectory)
  const data = name && readDirectory(resources, name.offset).find(({ isDirectory }) => !isDirectory)
  // subarray shortens its result at the end of the buffer instead of throwing, hence the length
  // test that follows.
  const entry = data && resources.subarray(data.offset, data.offset + 16)
  if (entry?.length !== 16) return undefined
  return { address: entry.readUInt32LE(0), size: entry.readUInt32LE(4) }
}

const isReadable = (size: number) => size > 0 && size <= MAX_RSRC_BYTES

async function readVersions(file: FileHandle): Promise<InstallerVersions | null> {
  const read = await createReader(file)
  const dos = await read(0, 64)
  if (dos.toString('latin1', 0, 2) !== 'MZ') return null
  const peAt = dos.readUInt32LE(60)
  const pe = await read(peAt, 24)
  if (pe.toString('latin1', 0, 4) !== 'PE\0\0') return null
  const sectionCount = pe.readUInt16LE(6)
  const optionalSize = pe.readUInt16LE(20)
  if (sectionCount === 0 || sectionCount > MAX_SECTIONS || optionalSize < 96) return null

  const optional = await read(peAt + 24, optionalSize)
  const directoriesAt = DIRECTORIES_AT.get(optional.readUInt16LE(0))
  // The resource entry is the third of 8 bytes each, so it ends 24 bytes after the start of the
  // directories.
  if (directoriesAt === undefined || directoriesAt + 24 > optionalSize) return null
  // The number of directories stands directly before the first one; with fewer than three there is
  // no resource entry.
  if (optional.readUInt32LE(directoriesAt - 4) < 3) return null
  const resourcesAddress = optional.readUInt32LE(directoriesAt + 16)
  const resourcesSize = optional.readUInt32LE(directoriesAt + 20)
  if (resourcesAddress === 0 || !isReadable(resourcesSize)) return null

  const sections = await read(peAt + 24 + optionalSize, sectionCount * SECTION_BYTES)
  // Translates a memory address into a file position through the section that holds the whole
  // range. With a section at 0x3000 whose data starts at 0x800 in the file, address 0x3010 is read
  // from 0x810. The end is based on the size stored in the file, so memory without file data is
  // not mapped.
  async function readMemory(address: number, size: number): Promise<Buffer> {
    for (let at = 0; at < sections.length; at += SECTION_BYTES) {
      const start = sections.readUInt32LE(at + 12)
      const end = start + sections.readUInt32LE(at + 16)
      if (start <= address && end >= address + size) {
        return read(sections.readUInt32LE(at + 20) + address - start, size)
      }
    }
    throw new Error('rva not mapped')
  }

  // The entry found holds a memory address, not an offset into the resources, so the block itself
  // needs a second mapped read.
  const resource = findVersionResource(await readMemory(resourcesAddress, resourcesSize))
  if (!resource || !isReadable(resource.size)) return null
  return parseVersionInfo(await readMemory(resource.address, resource.size))
}

/** The versions in a Windows installer, which is never read whole; null when it has none. */
export async function readInstallerVersions(path: string): Promise<InstallerVersions | null> {
  let file: FileHandle | undefined
  try {
    file = await open(path)
    // The await matters: without it the file would be closed during the read, and a rejection
    // would miss the catch.
    return await readVersions(file)
  } catch {
    return null
  } finally {
    await file?.close().catch(() => {})
  }
}

/** Windows versions have a fourth part. */
function installerVersionMatches(version: string | null, feedVersion: string): boolean {
  return version === feedVersion || version === `${feedVersion}.0`
}

/** Whether the installer holds what the feed announced, and something newer than what runs. */
export async function checkDownloadedInstaller(
  installer: string | undefined,
  feedVersion: string | undefined,
  runningVersion: string,
): Promise<VersionCheckResult> {
  // A missing path or feed version is refused without opening a file.
  const versions = installer && feedVersion ? await readInstallerVersions(installer) : null
  if (!versions || !feedVersion) return { ok: false, bundleVersion: null }
  const { productVersion, fileVersion } = versions
  if ([productVersion, fileVersion].some((version) => installerVersionMatches(version, feedVersion))) {
    return { ok: isNewerVersion(feedVersion, runningVersion), bundleVersion: feedVersion }
  }
  return { ok: false, bundleVersion: productVersion ?? fileVersion }
}
