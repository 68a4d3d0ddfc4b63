import { expect, test } from 'vitest'
import { amountTyped } from './amount.ts'

test.each([
  ['3,50', 3.5],
  ['3.50', 3.5],
  ['12,5', 12.5],
  ['1.250,00', 1250],
  ['1,250.00', 1250],
  ['1.250', 1250],
  ['1,25,000', 125_000],
  ['1 250,5 €', 1250.5],
  ['1’250.50', 1250.5],
  ['.5', 0.5],
  ['−4', -4],
  ['0', 0],
  ['￥１，２５０．５０', 1250.5],
  ['1,280円', 1280],
  ['', undefined],
  ['3.5.0', undefined],
  ['12.34,567', undefined],
  ['two', undefined],
])('%j is %s', (text, amount) => expect(amountTyped(text)).toBe(amount))
