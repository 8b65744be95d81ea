import { posix } from 'node:path'
import { unzipSync } from 'fflate'
import { attribute, byId, elementsOf, isFull, parseXml, type XmlElement } from './xml.ts'

/** Of all parts together. */
const MAX_BYTES = 100_000_000
const ROOM = { characters: 250_000, elements: 500_000 }

/** The path of a part that another one names. */
function targetOf(relation: XmlElement | undefined, from: string): string | undefined {
  const target = attribute(relation, 'Target')
  return target && posix.resolve('/', posix.dirname(from), target).slice(1)
}

const relatedTo = (relations: XmlElement | undefined, type: string) =>
  elementsOf(relations).find((relation) => attribute(relation, 'Type')?.endsWith(`/${type}`))

/**
 * Opens a Word document or a workbook, of which a small file can hold gigabytes. So parts that no longer fit are left
 * out, and what is kept of the others ends where their room does. Throws without a main part.
 */
export function openArchive(bytes: Uint8Array) {
  const mainRoom = { ...ROOM }
  const room = { ...ROOM }
  let bytesLeft = MAX_BYTES

  function xmlAt(path: string): string {
    const { [path]: part } = unzipSync(bytes, {
      filter({ name, size, originalSize }) {
        const length = Math.max(size, originalSize)
        if (name !== path || length > bytesLeft) return false
        bytesLeft -= length
        return true
      },
    })
    return new TextDecoder().decode(part)
  }
  const partAt = (path: string) => parseXml(xmlAt(path), room)
  /** For a part that is not in the text, and takes no room from it. */
  const sidePartAt = (path: string) => parseXml(xmlAt(path), { ...ROOM })
  const relationsOf = (path: string) => sidePartAt(path.replace(/[^/]*$/, '_rels/$&.rels'))

  const mainPath = targetOf(relatedTo(relationsOf(''), 'officeDocument'), '') ?? 'word/document.xml'
  const mainXml = xmlAt(mainPath)
  const main = parseXml(mainXml, mainRoom)
  if (!main) throw new Error('The document has no text')
  const relations = relationsOf(mainPath)
  const relationsById = byId(elementsOf(relations), 'Id')

  return {
    main,
    /** Whole, as sections are described after their text. */
    mainXml,
    relations,
    xmlAt,
    partAt,
    sidePartAt,
    relationsOf,
    /** The path of the part to which another one has a relation of this type. */
    pathFrom: (path: string, type: string) => targetOf(relatedTo(relationsOf(path), type), path),
    /** The path of the part that holds the styles, the footnotes and so on. */
    pathOf: (type: string) => targetOf(relatedTo(relations, type), mainPath) ?? `word/${type}.xml`,
    /** The path of the part to which the main one refers by this id. */
    pathById: (id: string | undefined) => targetOf(relationsById.get(id), mainPath),
    isCut: () => isFull(mainRoom) || isFull(room),
  }
}

export type Archive = ReturnType<typeof openArchive>
