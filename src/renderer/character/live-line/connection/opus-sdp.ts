/** 10 ms packets, error correction, no gaps in silence, and full-band audio at 64 kbit/s. */
const WANTED = {
  minptime: '10',
  useinbandfec: '1',
  usedtx: '0',
  maxplaybackrate: '48000',
  'sprop-maxcapturerate': '48000',
  maxaveragebitrate: '64000',
}

/**
 * Wanted values replace existing ones in place, and other parameters stay: "minptime=20;stereo=1"
 * starts "minptime=10;stereo=1;useinbandfec=1". Keys are lowercased first, so a key in other
 * capitals is not added twice.
 */
function withWanted(parameters: string): string {
  const values = new Map<string, string>()
  for (const parameter of parameters.split(';')) {
    const [key = '', ...value] = parameter.split('=')
    if (key.trim()) values.set(key.trim().toLowerCase(), value.join('=').trim())
  }
  for (const [key, value] of Object.entries(WANTED)) values.set(key, value)
  return [...values].map(([key, value]) => (value ? `${key}=${value}` : key)).join(';')
}

export function preferHighQualityOpusSdp(sdp: string): string {
  // The lookahead leaves a carriage return outside the match. A new fmtp line can therefore be
  // added right after the match, and the old line ending then closes it.
  const rtpmapLine = /^a=rtpmap:(\d+) opus\/48000\/2(?=\r?$)/im
  const payloadType = rtpmapLine.exec(sdp)?.[1]
  if (!payloadType) return sdp

  const prefix = `a=fmtp:${payloadType} `
  const fmtpLine = new RegExp(`^${prefix}(.*)`, 'm')
  if (fmtpLine.test(sdp)) return sdp.replace(fmtpLine, (_, parameters) => prefix + withWanted(parameters))
  const lineEnd = sdp.includes('\r\n') ? '\r\n' : '\n'
  return sdp.replace(rtpmapLine, (rtpmap) => rtpmap + lineEnd + prefix + withWanted(''))
}
