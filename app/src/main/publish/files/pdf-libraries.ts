// Required, each as its one ready-made file: an import reads through megabytes, and some 150 files, at every start of a thread.

import { createRequire } from 'node:module'
import type Fontkit from '@pdf-lib/fontkit'
import type * as PdfLib from 'pdf-lib'

const require = createRequire(import.meta.url)

export const fontkit: typeof Fontkit = require('@pdf-lib/fontkit')
export const { PDFDocument, PDFName }: typeof PdfLib = require('pdf-lib/dist/pdf-lib.min.js')
export type PDFDocument = PdfLib.PDFDocument
