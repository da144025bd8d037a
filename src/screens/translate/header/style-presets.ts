/**
 * Offers ready-made translation styles and finds out which of them a description came from. The
 * StylePreset values tie the parts together: they identify the menu entries and are the keys of
 * the templates, so a new preset needs both an entry and a text.
 */
export type StylePreset = 'academic' | 'concise' | 'paraphrase'

export interface StyleSettings {
  description: string
  /** The preset whose text the description is. */
  preset?: StylePreset
  enabled: boolean
}

/**
 * The event ids are written out because they don't follow from the values: paraphrase is reported
 * as click_style_meaning.
 */
export const presetStyles: { value: StylePreset; label: string; eventId: string }[] = [
  { value: 'academic', label: 'stylePresetAcademic', eventId: 'click_style_academic' },
  { value: 'concise', label: 'stylePresetConcise', eventId: 'click_style_concise' },
  { value: 'paraphrase', label: 'stylePresetParaphrase', eventId: 'click_style_meaning' },
]

/** What the presets tell the model. A saved description is recognised by its exact text: don't reword them. */
export const styleTemplates: Record<StylePreset, string> = {
  academic:
    '请以正式、客观的学术语体进行意译，不要逐字直译，论述应严谨克制，避免口语化的表达和主观情绪；专业术语须准确规范，全文前后保持一致，同一概念始终使用同一译法，不得随意混用或替换；可按照目标语言的学术写作习惯重新组织句子结构，允许使用逻辑严密的长复合句来呈现论证的层次与关系；完整保留原文的全部关键事实、数据、条件、论点和结论，不得增加、删减或歪曲原意；只输出译文本身，不要输出任何注释、解释、推理过程或双语对照内容。',
  concise:
    '请用简洁凝练的语言进行意译，不要逐字直译，译文篇幅应比直译缩短百分之三十至四十；完整保留全部关键事实、数据、条件、核心术语、因果关系和风险提示，不得遗漏或改变；删去重复、客套、铺垫和没有实际信息的修饰成分，让每个句子都直接表达要点；把意思相近或前后相连的短句合并成一句，使行文紧凑、通顺、清晰易读，并符合目标语言的习惯；只输出译文本身，不要输出任何注释、解释、推理过程或双语对照内容。',
  paraphrase:
    '请以准确传达原文含义为首要目标进行意译，不要逐字直译，先充分理解整段文字的意思和意图，再用目标语言中自然、地道的说法重新表达出来，遇到成语、比喻和典故时译出其实际含义而非字面意思；改写后的内容必须与原文在语义上完全等值，不得偷换概念，不得扩大或缩小概念的范围，也不得改变语气的强弱和肯定的程度；完整保留原文的全部关键事实、数据、时间、人物、条件和限制，不得遗漏，也不得添加原文没有的信息；译文的语体和风格应当与原文保持一致，原文正式则译文正式，原文口语化则译文口语化，不要为了追求简短而压缩、概括或省略内容；只输出译文本身，不要输出任何注释、解释、推理过程或双语对照内容，也不要添加标题、引号或其他说明文字。',
}

/**
 * Compares whole strings, so a template changed by a single character matches no preset and gives
 * undefined.
 */
export const presetOf = (description: string) =>
  presetStyles.find(({ value }) => styleTemplates[value] === description)?.value
