// Runs under Wine, and shows a window with a field that never answers.
import koffi from 'koffi'

const VISIBLE_WINDOW = 0x10cf0000
const VISIBLE_CHILD = 0x50000000

const user32 = koffi.load('user32.dll')
const create = user32.func(
  'intptr_t CreateWindowExW(uint32_t more, str16 class, str16 title, uint32_t style, int x, int y, int width, int height, intptr_t parent, intptr_t menu, intptr_t module, void *parameter)',
)
const window = create(0, 'Static', 'Hung', VISIBLE_WINDOW, 300, 300, 400, 200, 0, 0, 0, null)
create(0, 'Edit', 'text', VISIBLE_CHILD, 10, 10, 200, 40, window, 0, 0, null)
Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0)
