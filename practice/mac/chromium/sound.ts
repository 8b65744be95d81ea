import type { DevTools } from './devtools.ts'

/** What silences a thing that makes sound, by the prototype that such things have in common. */
const silencers = {
  'HTMLMediaElement.prototype': 'each.muted = muted',
  'AudioContext.prototype': "each.setSinkId(muted ? { type: 'none' } : '')",
}

/** Chromium mutes whole tabs only, so all that makes sound in the page is muted one by one. */
export async function setMuted(devtools: DevTools, session: string, muted: boolean): Promise<void> {
  // An element that no script has touched yet is no object for the queries below.
  const touch = { expression: "[...document.querySelectorAll('audio, video')]" }
  await devtools.send('Runtime.evaluate', touch, session)
  for (const [prototype, silence] of Object.entries(silencers)) {
    const { result } = await devtools.send('Runtime.evaluate', { expression: prototype }, session)
    const query = { prototypeObjectId: result.objectId }
    const { objects } = await devtools.send('Runtime.queryObjects', query, session)
    // Among the objects are the prototypes of their subclasses, which take no value.
    const functionDeclaration = `function (muted) { for (const each of this) try { ${silence} } catch {} }`
    const call = { objectId: objects.objectId, functionDeclaration, arguments: [{ value: muted }] }
    await devtools.send('Runtime.callFunctionOn', call, session)
  }
}
