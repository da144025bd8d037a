/** What the sample records say, in English and Chinese. */
export const sentences: readonly (readonly [english: string, chinese: string])[] = [
  ['Could you tell me how to get to the railway station?', '请问去火车站怎么走？'],
  ['The meeting has been moved to Thursday at three.', '会议改到星期四下午三点了。'],
  ['Please keep this medicine in a cool and dry place.', '请将本药品存放在阴凉干燥处。'],
  ['We would like a table for four by the window.', '我们想要一张靠窗的四人桌。'],
  ['The parcel will arrive within two working days.', '包裹将在两个工作日内送达。'],
  ['How much is it with the discount?', '打折以后多少钱？'],
  [
    'The battery lasts about ten hours.\nCharging takes ninety minutes.',
    '电池续航约十小时。\n充满电需要九十分钟。',
  ],
  ['I am allergic to peanuts.', '我对花生过敏。'],
  ['Thank you for the warm welcome.', '感谢您的热情接待。'],
  ['Which floor is the children’s clinic on?', '儿科在几楼？'],
  [
    'The contract is valid for three years from the day on which both parties have signed it, and is extended by one year unless one of them ends it in writing.',
    '本合同自双方签字之日起三年内有效，除非一方书面终止，否则自动延长一年。',
  ],
  ['Turn left at the second traffic light.', '在第二个红绿灯左转。'],
  ['The museum is closed on Mondays.', '博物馆星期一闭馆。'],
  ['Can I pay by card?', '可以刷卡吗？'],
  [
    'Our sales grew by twelve percent in the last quarter.',
    '上个季度我们的销售额增长了百分之十二。',
  ],
  ['Please fasten your seat belt.', '请系好安全带。'],
  ['This tea comes from the mountains in the south.', '这种茶产自南方的山区。'],
  ['The engineer will visit the factory tomorrow morning.', '工程师明天上午来工厂。'],
  ['Is breakfast included?', '含早餐吗？'],
  ['Let us go through the agenda first.', '我们先过一遍议程。'],
  ['The river is higher than usual at this time of the year.', '每年这个时候河水都比平时高。'],
  ['Mind the step.', '小心台阶。'],
  ['She has been learning the violin since she was six.', '她从六岁起学习小提琴。'],
]

export const documents: readonly (readonly [title: string, fileType: string, pages: number])[] = [
  ['Annual report 2024.pdf', 'pdf', 48],
  ['产品说明书.docx', 'docx', 12],
  ['Price list: spring / summer.xlsx', 'xlsx', 3],
  ['Kick-off presentation.pptx', 'pptx', 21],
  ['Supply agreement with the very long name that nobody wanted to shorten.pdf', 'pdf', 9],
  ['会议纪要.doc', 'doc', 2],
]

export const talks: readonly (readonly [title: string, about: string])[] = [
  ['Weekly sync', 'Progress of the new release and open questions'],
  ['供应商谈判', '价格、交货期与质量要求'],
  ['Lecture: rivers and cities', 'How rivers shaped the growth of towns'],
  ['', '关于明年展会的讨论'],
  ['Customer visit', 'Tour of the plant and feedback on the prototype'],
]

export const signs: readonly (readonly (readonly [english: string, chinese: string])[])[] = [
  [
    ['Noodle soup with beef', '牛肉面'],
    ['Dumplings', '饺子'],
    ['Green tea', '绿茶'],
  ],
  [
    ['No entry', '禁止入内'],
    ['Staff only', '员工专用'],
  ],
  [
    ['Ticket office', '售票处'],
    ['Open from nine to five', '九点至十七点开放'],
    ['Closed on Mondays', '星期一闭馆'],
    ['Children free of charge', '儿童免费'],
  ],
]
