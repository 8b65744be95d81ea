const PE_OFFSET_AT = 0x3c
/** From the beginning of the PE header: the checksum, and the place and size of the certificates, in a 64-bit program. */
const CHECKSUM_AT = 24 + 64
const CERTIFICATES_AT = 24 + 112 + 4 * 8

/** Returns a Windows program without its signature, which would not fit a changed program: scanners may block that. */
export function withoutSignature(program: Buffer): Buffer {
  const header = program.readUInt32LE(PE_OFFSET_AT)
  const start = program.readUInt32LE(header + CERTIFICATES_AT)
  const size = program.readUInt32LE(header + CERTIFICATES_AT + 4)
  if (size === 0) return program
  if (start + size !== program.length) throw new Error('the signature is not at the end of the program')
  const bare = Buffer.from(program.subarray(0, start))
  bare.writeUInt32LE(0, header + CHECKSUM_AT)
  bare.writeBigUInt64LE(0n, header + CERTIFICATES_AT)
  return bare
}
