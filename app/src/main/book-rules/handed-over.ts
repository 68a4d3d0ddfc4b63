// How a writing AI hands its work over, beside the commonest form of it, and in other languages.

/** A whole line, tried without the blanks around it. With a third pattern, only a line that fits it too is cut. */
export type LeftLine = [line: RegExp, why: string, certain?: RegExp]

export const AGREEING =
  'sure(?: thing)?|certainly|of course|absolutely|got it|great|perfect|okay|ok|all ?right|no problem'
export const EDITED = '(?:revised|rewritten|expanded|updated|edited|polished|improved|requested)'

const INTRODUCING = 'An AI introducing its own text'

export const HANDED_OVER: LeftLine[] = [
  [
    new RegExp(
      `^(?:${AGREEING})[,!.] here(?:['’]?s| is) .{0,140}(?:chapter|version|draft|your story)\\b.{0,80}[:.]$`,
      'is',
    ),
    INTRODUCING,
    // “Okay, here’s my version.” may be somebody telling a story.
    /here(?:['’]?s| is) (?:chapter|your|the (?:next|new|full|complete|updated|revised|rewritten|expanded|edited))\b/i,
  ],
  [
    new RegExp(
      `^i(?:['’]ve| have) (?:${EDITED}|adjusted) (?:the|your|this) (?:chapter|scene|draft|story)\\b.{0,160}$`,
      'is',
    ),
    INTRODUCING,
    // A novel may be about a writer.
    /\byour (?:chapter|scene|draft|story)\b|\bas (?:you )?(?:asked|requested)\b|\bhere it is:$/i,
  ],
  [
    /^(?:(?:gerne?|natürlich|klar|selbstverständlich)[,!.] )?hier (?:ist|kommt) .{0,60}(?:kapitel|szene|fassung|version|entwurf).{0,80}:$/is,
    INTRODUCING,
    /überarbeitet|umgeschrieben|erweitert|gekürzt|verbessert|nächste/i,
  ],
  [
    /^(?:(?:bien sûr|certainement|d['’]accord|très bien)\s?[,!.] )?voici .{0,60}(?:chapitre|scène|version|suite).{0,80}:$/is,
    INTRODUCING,
    /révisé|réécrit|corrigé|amélioré|prochain|suivant/i,
  ],
  [
    /^¡?(?:(?:claro|por supuesto|desde luego)[,!.] )?aquí (?:tienes?|está|va) .{0,60}(?:capítulo|escena|versión|borrador).{0,80}:$/is,
    INTRODUCING,
    /revisad|reescrit|corregid|mejorad|ampliad|próxim|siguiente/i,
  ],
  [
    /^(?:als (?:ki-?|künstliche )?sprachmodell|en tant que modèle de langage|como modelo de lenguaje)(?!\p{L}).{0,160}$/isu,
    'An AI speaking as itself',
  ],
  [/^<\/?(?:think|thinking|answer|output)>$/i, 'A code mark left in the text'],
]
