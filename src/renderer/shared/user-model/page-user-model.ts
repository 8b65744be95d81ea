import type { UserModelView } from '../../../shared/ipc/memory.ts'
import { MEMORY_LOCAL_SCOPE } from '../../../shared/memory/scope.ts'
import { emptyUserModel, sanitizeUserModel, type UserModel } from '../../../shared/user-model/fold.ts'
import type { UserModelOp } from '../../../shared/user-model/ops.ts'
import { createListeners } from '../../../shared/util/listeners.ts'
import { messageOf } from '../../../shared/util/message-of.ts'
import { releaseAll } from '../../../shared/util/release-all.ts'

const REFRESH_EVERY_MS = 10 * 60_000
const MEMORY_DEBOUNCE_MS = 500

export interface UserModelDeps {
  bridge: Pick<
    Window['jarnMemory'],
    'userModelGet' | 'userModelApply' | 'userModelReflect' | 'onUserModelChanged' | 'onChanged'
  >
  /** Resolves to null while nobody is signed in. */
  currentAccount(): Promise<string | null>
  learningEnabled(): boolean
}

/** The page's copy of the user model, which the main process owns. A view of another account is never adopted. */
export class PageUserModel {
  /** Grows with every change of the account. Replies that were asked for under an older one are dropped. */
  accountEpoch = 0
  /** The time of the newest wipe that this page has seen. */
  wipeSeen = 0
  readonly dispose: () => void
  readonly #deps: UserModelDeps
  readonly #wipeListeners = createListeners<[wipedAt: number]>('user model wipe')
  #model = emptyUserModel()
  #scope: string | undefined
  #ready: Promise<void>
  #debounce: ReturnType<typeof setTimeout> | undefined

  /** Returns an unsubscribe function. */
  readonly onWipeSeen = this.#wipeListeners.add

  constructor(deps: UserModelDeps) {
    this.#deps = deps
    const timer = setInterval(() => this.#refresh(), REFRESH_EVERY_MS)
    this.dispose = releaseAll(
      deps.bridge.onUserModelChanged((view) => this.#adopt(view, this.accountEpoch)),
      deps.bridge.onChanged(() => {
        clearTimeout(this.#debounce)
        this.#debounce = setTimeout(() => this.#refresh(), MEMORY_DEBOUNCE_MS)
      }),
      () => clearInterval(timer),
      () => clearTimeout(this.#debounce),
    )
    this.#ready = this.#resolveScope()
  }

  readonly currentUserModel = (): UserModel => this.#model

  /** With `wipedAt`, the main process refuses the ops when there has been a later wipe. Never rejects. */
  async applyUserModelOps(requested: readonly UserModelOp[], wipedAt?: number): Promise<void> {
    const epoch = this.accountEpoch
    const ops = requested.filter(({ op }) => op !== 'add' || this.#deps.learningEnabled())
    await this.#ready
    if (ops.length === 0 || epoch !== this.accountEpoch) return
    try {
      this.#adopt(await this.#deps.bridge.userModelApply(ops, { scope: this.#scope, wipedAt }), epoch)
    } catch (error) {
      console.warn(`[jarn-user-model] write failed: ${messageOf(error)}`)
    }
  }

  resetForAccount(): void {
    this.accountEpoch++
    this.wipeSeen = 0
    this.#model = emptyUserModel()
    this.#scope = undefined
    clearTimeout(this.#debounce)
    this.#ready = this.#resolveScope()
  }

  async #resolveScope(): Promise<void> {
    const epoch = this.accountEpoch
    const account = await this.#deps.currentAccount().catch(() => null)
    if (epoch !== this.accountEpoch) return
    this.#scope = account ?? MEMORY_LOCAL_SCOPE
    await this.#refresh()
  }

  async #refresh(): Promise<void> {
    const epoch = this.accountEpoch
    try {
      this.#adopt(await this.#deps.bridge.userModelGet(), epoch)
    } catch (error) {
      console.warn(`[jarn-user-model] the model did not load; empty until it does: ${messageOf(error)}`)
    }
  }

  #adopt(view: UserModelView, epoch: number): void {
    const { scope, wipedAt = 0 } = view
    if (epoch !== this.accountEpoch || scope !== this.#scope) return
    this.#model = sanitizeUserModel(view)
    if (wipedAt <= this.wipeSeen) return
    this.wipeSeen = wipedAt
    this.#wipeListeners.emit(wipedAt)
  }
}
