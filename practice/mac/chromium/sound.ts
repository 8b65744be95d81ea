import type { DevTools } from './devtools.ts'

/** A mute function for each kind of sound source, by its prototype. */
const silencers = {
  'HTMLMediaElement.prototype': 'each.muted = muted',
  'AudioContext.prototype': "each.setSinkId(muted ? { type: 'none' } : '')",
}

/** Chromium mutes whole tabs only, so all that makes sound in the page is muted one by one. */
export async function setMuted(devtools: DevTools, session: string, muted: boolean): Promise<void> {
  // An element that no script has touched has no JavaScript object for the queries below to find.
  const touch = { expression: "[...document.querySelectorAll('audio, video')]" }
  await devtools.send('Runtime.evaluate', touch, session)
  for (const [prototype, silence] of Object.entries(silencers)) {
    const { result } = await devtools.send('Runtime.evaluate', { expression: prototype }, session)
    const query = { prototypeObjectId: result.objectId }
    const { objects } = await devtools.send('Runtime.queryObjects', query, session)
    // The results include subclass prototypes, which accept no value.
    const functionDeclaration = `function (muted) { for (const each of this) try { ${silence} } catch {} }`
    const call = { objectId: objects.objectId, functionDeclaration, arguments: [{ value: muted }] }
    await devtools.send('Runtime.callFunctionOn', call, session)
  }
}
