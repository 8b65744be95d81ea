// Runs under Wine, and prints the text of Notepad's field.
import koffi from 'koffi'

const GET_TEXT = 0x0d
const ROOM = 1000

const user32 = koffi.load('user32.dll')
const find = user32.func('intptr_t FindWindowExW(intptr_t parent, intptr_t after, str16 class, str16 title)')
const send = user32.func(
  'intptr_t SendMessageW(intptr_t window, uint32_t message, uintptr_t room, void *text)',
)
const text = Buffer.alloc(2 * ROOM)
/**
 * The search starts at the first window of class Notepad and takes its first Edit child. The
 * result counts characters, so 5 of them are 10 bytes of UTF-16.
 */
const length = send(find(find(0, 0, 'Notepad', null), 0, 'Edit', null), GET_TEXT, ROOM, text)
process.stdout.write(text.toString('utf16le', 0, length * 2))
