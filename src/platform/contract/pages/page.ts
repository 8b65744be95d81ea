/*
 * Puts `shape` on the window, where the checks' scripts call it.
 */
import { shape } from '../shape.ts'

Object.assign(window, { shape })
