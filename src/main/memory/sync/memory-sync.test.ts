/*
 * Checks how memory stores on different machines come to agree through a bucket. Most tests talk
 * to a service on this computer, while the last one uses stubbed replies and fake timers. A
 * machine here is a store in a folder with a MemorySync on top, and two machines of one account
 * meet only through the client they share. Tests change a store, run passes in a chosen order and
 * then compare stores, files on disk or client calls. The order matters, because a machine can
 * only receive what another has already uploaded.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { serviceForTests } from '../../../../practice/service/service.testing.ts'
import { DEFAULT_SETTINGS } from '../../../../practice/service/settings.ts'
import { soon } from '../../../../tests/soon.testing.ts'
import { tempFolder } from '../../../../tests/temp-folder.testing.ts'
import { memoryItem } from '../../../shared/memory/item.testing.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { settledWithin } from '../../../shared/util/settled-within.ts'
import { allTextIn } from '../machine.testing.ts'
import { writeItems } from '../runtime/write-items.ts'
import { readBlob, writeBlob } from '../store/blobs.ts'
import { MemoryStore } from '../store/memory-store.ts'
import { readUserModel, storeUserModelOps } from '../store/user-model-shard.ts'
import { MEMORY_RETRY_BASE_MS, MemorySync } from './memory-sync.ts'
import { createSupabaseStorageClient, type StorageClient } from './storage-client.ts'

/**
 * Passing the folder of an earlier machine stands for a restart; otherwise each machine gets a
 * folder of its own.
 */
function machine(scope: string, client: StorageClient, dir = tempFolder()) {
  const log: string[] = []
  const store = new MemoryStore({ dir, scope, log: (line) => log.push(line) })
  const onHealth = vi.fn()
  const sync = new MemorySync({ store, client, power: { idleSeconds: () => 0 }, onHealth })
  // The sync stops before its store closes, so that no scheduled pass starts on a closed store.
  onTestFinished(() => {
    sync.stop()
    return store.close()
  })
  return {
    dir,
    store,
    sync,
    log,
    onHealth,
    save: (text: string) => writeItems(store, { items: [memoryItem(text)] }),
    // Sorted, so that the order in which items were merged does not affect comparisons.
    texts: () =>
      store
        .snapshot()
        .items.map(({ text }) => text)
        .sort(),
  }
}

describe('with the service', () => {
  const service = serviceForTests()

  // Both machines have the same user id and client but separate folders, like two computers signed
  // in to one account.
  async function account(email = 'ada@example.com') {
    const { access_token, user } = await service.signUp(email)
    const client = createSupabaseStorageClient({
      supabaseUrl: `http://127.0.0.1:${service.port}/`,
      anonKey: DEFAULT_SETTINGS.publicKey,
      getAccessToken: async () => access_token,
    })
    return { id: user!.id, client, one: machine(user!.id, client), other: machine(user!.id, client) }
  }

  // Passes run one after another, never at once. A pass that does not end in 'ok' fails the test
  // here, before its effects are compared.
  async function syncInTurn(...machines: ReturnType<typeof machine>[]) {
    for (const { sync } of machines) expect(await sync.reconcile()).toBe('ok')
  }

  it('brings two machines to the same items, and then transfers no shard', async () => {
    const { client, one, other } = await account()
    await one.save('old')
    await syncInTurn(one, other)
    await one.save('new')
    // One machine edits the item that the other then forgets. The forget has to win, so neither
    // 'old' nor 'edited' is left.
    await writeItems(one.store, { items: [memoryItem('edited', { id: 'old' })] })
    await writeItems(other.store, { forgotten: ['old'], items: [memoryItem('also')] })
    // The first machine goes again at the end to fetch what the other uploaded after its first
    // pass, such as 'also'.
    await syncInTurn(one, other, one)
    expect([one.texts(), other.texts()]).toEqual(Array(2).fill(['also', 'new']))

    const [get, put] = [vi.spyOn(client, 'get'), vi.spyOn(client, 'put')]
    await syncInTurn(other, one)
    // Paths have the form "user id/name", so the second part tells which file was read. Reading
    // only meta.json is enough to see that nothing changed.
    expect(new Set(get.mock.calls.map(([path]) => path.split('/')[1]))).toEqual(new Set(['meta.json']))
    expect(put).not.toHaveBeenCalled()
    await writeBlob(one.store, 'vocab', 'word', 'Jarn')
    await syncInTurn(one, other)
    expect(readBlob(other.store, 'vocab', 'word')).toBe('Jarn')
  })

  it('catches up with the other machine for an ask, when the last pass was long ago', async () => {
    const { one, other } = await account()
    await syncInTurn(one)
    await other.save('new')
    await syncInTurn(other)
    await one.sync.catchUp()
    // The last pass was a moment ago, so this catch-up fetches nothing. The next one sees a clock
    // that is ten minutes ahead.
    expect(one.texts()).toEqual([])
    vi.spyOn(one.store, 'now').mockReturnValue(Date.now() + 10 * 60_000)
    await one.sync.catchUp()
    await soon(one.texts).toEqual(['new'])
  })

  it('uploads again after a write that happened during the upload', async () => {
    const { client, one, other } = await account()
    await one.save('first')
    const { put } = client
    // The second save lands after the upload's arguments are fixed, so that upload cannot contain
    // it. Only the first put is replaced; later ones go straight through.
    vi.spyOn(client, 'put').mockImplementationOnce(async (...args) => {
      await one.save('second')
      return put(...args)
    })
    await syncInTurn(one, one, other)
    expect(other.texts()).toEqual(['first', 'second'])
  })

  it('brings nothing back of a write that the disk refused during an upload', async () => {
    const { client, one, other } = await account()
    await one.save('kept')
    await syncInTurn(one)
    const disk = Promise.withResolvers<void>()
    // Holds the save open: its change is already in the store, but whether the disk accepts it
    // stays undecided until the promise is rejected.
    vi.spyOn(one.store, 'flush').mockReturnValueOnce(disk.promise)
    const saving = one.save('refused').catch(messageOf)
    const { put } = client
    vi.spyOn(client, 'put').mockImplementationOnce(async (...args) => {
      disk.reject(new Error('ENOSPC'))
      await saving
      return put(...args)
    })
    const pass = one.sync.reconcile()
    // A pass that waits for the disk before uploading never reaches the put above, so the wait is
    // limited to 500 ms and the rejection follows here. If the put has already rejected the
    // promise, the second rejection has no effect.
    await settledWithin(pass, 500, undefined)
    disk.reject(new Error('ENOSPC'))
    expect(await saving).toBe('ENOSPC')
    await pass
    await syncInTurn(one, other)
    expect([one.texts(), other.texts()]).toEqual([['kept'], ['kept']])
  })

  it('restores a damaged file from the bucket and does not overwrite the bucket with what is left', async () => {
    const { id, client, one, other } = await account()
    await one.save('first')
    await syncInTurn(one)
    await one.store.close()
    // A lone brace does not parse, so the file counts as damaged when it is next read.
    writeFileSync(join(one.dir, 'items.json'), '{')
    const restarted = machine(id, client, one.dir)
    await restarted.save('second')
    await syncInTurn(restarted, other)
    expect(other.texts()).toEqual(['first', 'second'])
  })

  it.each([
    ['a wipe', { purge: true }, ['script', 'vocab', 'episode']],
    ['a forget', { forgotten: ['script'] }, ['script']],
  ])('removes blobs from both machines and the bucket after %s', async (_name, input, kinds) => {
    const { id, client, one, other } = await account()
    // The kind also serves as the entry's id, which is how forgetting 'script' finds the script.
    for (const kind of kinds) await writeBlob(one.store, kind, kind, 'private')
    if ('purge' in input)
      storeUserModelOps(one.store, [{ op: 'add', kind: 'goal', source: 'plan', text: 'private' }])
    await syncInTurn(one, other)
    // Listed before the removal, so that the bucket is checked for every shard that existed then,
    // even if the store no longer lists it.
    const shards = one.store.shards()
    expect(kinds.map((kind) => readBlob(other.store, kind, kind))).toEqual(kinds.map(() => 'private'))

    // The first machine has never seen this entry and cannot name it in its wipe, yet it must go
    // as well.
    if ('purge' in input) await writeBlob(other.store, 'vocab', 'unsynced', 'private')
    await writeItems(one.store, input)
    await syncInTurn(one, other, one)
    // Pending writes have to reach the disk before the folders are searched for the text.
    await Promise.all([one.store.flush(), other.store.flush()])
    const inBucket = await Promise.all(shards.map(async (shard) => (await client.get(`${id}/${shard}`)).body))
    expect([allTextIn(one.dir), allTextIn(other.dir), ...inBucket].join()).not.toContain('private')
    expect(readUserModel(other.store).goals).toEqual([])
  })

  it('ignores names in the bucket that are not shards', async () => {
    const { id, client, one } = await account()
    const shards = ['../escape.json', 'scripts/..\\escape.applescript', '/etc/passwd', 'episodes/x.json']
    await client.put(`${id}/meta.json`, JSON.stringify({ shards }), 'application/json')
    const head = vi.spyOn(client, 'head')
    await syncInTurn(one)
    // Compares the whole list of calls, so a head request for any further path fails the test.
    expect(head.mock.calls).toEqual([[`${id}/items.json`]])
  })

  it("refuses every request for another user's folder", async () => {
    const ada = await account()
    const bob = await account('bob@example.com')
    // With the file really in the bucket, a refusal cannot be mistaken for a missing file.
    await ada.one.save('note')
    await syncInTurn(ada.one)
    const path = `${ada.id}/items.json`
    const replies = [
      bob.client.head(path),
      bob.client.get(path),
      bob.client.get(`${bob.id}/../${path}`),
      bob.client.put(path, '{}', 'text/plain'),
    ]
    expect((await Promise.all(replies)).map(({ status }) => status)).toEqual([403, 403, 403, 403])
    expect((await service.call(`/storage/v1/object/authenticated/jarn-memory/${path}`)).status).toBe(401)
  })
})

it('retries on a doubling back-off, logs a failing streak once and reports changes of its cause', async () => {
  // Has to come before the sync starts, or its retry timers would run on the real clock.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const reply = (status: number) => async () => ({ status, etag: null, body: '' })
  const get = vi.fn<StorageClient['get']>().mockRejectedValue(new Error('fetch failed'))
  const { sync, log, onHealth } = machine('ada', { get, head: reply(404), put: reply(200) })
  sync.start()
  // Waits of 1, 2 and 4 base delays put the passes at 0, 1, 3 and 7. One millisecond before 7,
  // three have failed.
  await vi.advanceTimersByTimeAsync(7 * MEMORY_RETRY_BASE_MS - 1)
  expect(sync.health()).toMatchObject({ state: 'failing', cause: 'offline', failures: 3 })
  // The fourth pass gets a 503, which changes the cause from 'offline' to 'server'. After that a
  // 404 stands for an empty bucket, which lets the sync recover.
  get.mockImplementationOnce(reply(503)).mockImplementation(reply(404))
  await vi.advanceTimersByTimeAsync(1)
  expect([sync.health().cause, sync.hasReconciled(), log.length]).toEqual(['server', false, 2])
  await sync.reconcile()
  expect(log.at(-1)).toContain('recovered after 4 failed passes (6 lines held back)')
  // Four failures and a recovery give three reports: the first failure, the new cause and the
  // recovery. Repeats of the same cause are not reported.
  expect([onHealth.mock.calls.length, sync.hasReconciled()]).toEqual([3, true])
})
