/**
 * The commonest words, for which the dictionary's first sense misleads. An empty translation drops a
 * particle that the other language does without.
 */
const table = (rows: string) =>
  new Map(
    rows
      .trim()
      .split(/\s*[\n,]\s*/)
      .map(pair => pair.split('=') as [string, string]),
  )

/**
 * `chineseToEnglish` asks this table before the dictionary, first for the word as written and then
 * for its simplified form, so a traditional word finds the simplified row if the dictionary links
 * the two. A word listed here also counts as no rarer than `EVERYDAY_RARITY`, which helps the
 * segmenter to keep it in one piece. An empty translation is still a hit, since callers compare
 * with undefined: 的 counts as known and yields no text. Commas and line breaks separate the pairs,
 * so a translation can contain neither, nor "=". If a key is repeated, the later pair wins.
 */
export const everydayChinese = table(`
我的=my, 你的=your, 您的=your, 他的=his, 她的=her, 它的=its, 我们的=our, 你们的=your, 他们的=their
的=, 地=, 得=, 了=, 着=, 过=, 吗=, 呢=, 吧=, 啊=, 嘛=, 呀=, 哦=oh, 嗯=yes, 啦=, 们=, 之=of, 个=, 件=, 条=, 只=only
张=, 位=, 所=, 些=some, 一个=a, 一些=some, 一下=briefly, 一点=a little, 一起=together, 一定=certainly, 一样=the same
是=is, 不是=is not, 就是=is exactly, 在=at, 正在=now, 不=not, 没=not, 没有=not have, 别=don't, 不会=will not, 会=will
能=can, 到=to, 把=, 被=by, 让=let, 给=give, 对=right, 就=then, 都=all, 也=also, 跟=with, 和=and, 像=like, 从=from
什么=what, 怎么=how, 怎样=how, 为什么=why, 哪里=where, 哪儿=where, 哪=which, 谁=who, 几=how many, 多少=how much
上=on, 下=under, 里=in, 中=in, 前=before, 后=after, 这=this, 那=that, 这样=like this, 那样=like that, 这种=this kind
太=too, 快=fast, 真=really, 才=only, 干=do, 当=when, 年=year, 次=time, 岁=years old, 分=minute, 号=number, 点=o'clock
先生=Mr, 告诉=tell, 应该=should, 叫=call, 看看=look, 起来=up, 出来=out, 带=bring, 回=return, 拿=take, 找=look for
打=hit, 打电话=phone, 东西=thing, 事=matter, 事情=matter, 妈妈=mum, 爸爸=dad, 妈=mum, 爸=dad, 觉得=feel, 以为=thought
听=listen, 等=wait, 住=live, 长=long, 行=OK, 很多=many, 每个=every, 有点=a bit, 件事=matter, 完=finish, 该=should
很=very, 晚=late, 刚=just, 米饭=rice, 者=person, 向=towards, 于=at, 为=for, 为了=for, 最好=best, 请=please
请问=excuse me, 谢谢=thank you, 谢谢你=thank you, 对不起=sorry, 没关系=never mind, 不客气=you're welcome, 你好=hello
您好=hello, 早上好=good morning, 晚上好=good evening, 晚安=good night, 想要=want, 怎么样=how, 是不是=whether
学习=study, 准备=prepare, 重要=important, 结束=end, 帮助=help, 担心=worry, 情况=situation, 家伙=fellow, 还有=and also
只有=only, 还是=or, 但=but, 好像=seems, 种=kind, 好好=well, 生活=life, 活=live, 钱=money, 早上=morning, 看书=read, 一部=a, 订=book, 祝=wish, 上海=Shanghai, 说=say, 程序=program, 元=yuan, 产品=product, 将=will, 月=month, 日=day, 时=when, 里面=inside, 得到=get, 关于=about, 份=, 杯=cup, 本=, 辆=, 棵=, 座=
`)

/**
 * Keys must be in lower case, because phrases are lowered before they are looked up, and of at
 * most four words, the longest that `replacePhrases` tries. Longer phrases go first: "can't" is
 * written out as "can not" and found as 不能 before "can" is tried alone. In a phrase the first word
 * may be inflected, so "looking for" finds "look for", but the other words must match exactly.
 * Phrases with words such as "of" or "to" belong here, because the dictionary isn't asked for
 * them. An empty translation, as for "the", is a hit and keeps the dictionary from being asked.
 */
export const everydayEnglish = table(`
a=, an=, the=, to=, do=, does=, did=, at=在, in=在, on=在, of=的, for=为, by=由, with=和, from=从, about=关于, into=进, over=超过
is=是, am=是, are=是, was=是, were=是, be=是, been=, being=, have been=一直, has been=一直, has=有, have=有, had=有, will=会, would=会, could=能, can=能, may=可以
i=我, me=我, my=我的, mine=我的, you=你, your=你的, yours=你的, he=他, him=他, his=他的, she=她, her=她的, it=它, its=它的
we=我们, us=我们, our=我们的, they=他们, them=他们, their=他们的, this=这, that=那, these=这些, those=那些, there=那里, here=这里
and=和, or=或者, but=但是, so=所以, because=因为, if=如果, when=当, while=当, than=比, as=作为, not=不, no=不, nothing=没什么
what=什么, which=哪个, who=谁, whose=谁的, where=哪里, why=为什么, how=怎么, how many=多少, how much=多少, how are you=你好吗
very=很, very good=很好, go to=去, too=太, also=也, just=只, only=只, up=上, out=出, off=离开, down=下, under=在下面, after=以后, before=以前, between=之间
good=好, well=好, please=请, thank you=谢谢, thanks=谢谢, hello=你好, hi=你好, sorry=对不起, excuse me=请问, yes=是的
good morning=早上好, good evening=晚上好, good afternoon=下午好, good night=晚安, you're welcome=不客气, see you=再见
time=时间, year=年, day=天, days=天, week=星期, month=月, people=人, person=人, man=男人, woman=女人, women=女人, children=孩子
city=城市, name=名字, way=方法, part=部分, number=数字, order=订单, line=线, list=列表, price=价格, state=状态
look=看, look for=找, see=看见, read=读, say=说, get=得到, take=拿, make=做, give=给, put=放, try=试, let=让, use=用, need=需要
keep=保持, become=成为, show=显示, write=写, find=找到, call=打电话, search=搜索, travel=旅行, provide=提供, support=支持
hotel=酒店, click=点击, web=网络, content=内容, message=消息, program=程序, service=服务, business=生意, experience=经验
small=小, long=长, high=高, free=免费, right=对, left=左, next=下一个, last=最后, few=几个, many=很多, much=很多, more=更多
never=从不, every=每, another=另一个, other=其他, some=一些, any=任何, all=所有, both=两个, better=更好, best=最好
film=电影, game=游戏, photo=照片, picture=图片, website=网站, file=文件, job=工作, money=钱, question=问题, issue=问题
tomorrow=明天, yesterday=昨天, tonight=今晚, now=现在, again=再, always=总是, still=还, then=然后, later=以后, soon=很快
china=中国, capital=首都, life=生活, lives=生活, is not=不是, are not=不是, live=住, change=改变, nice=好, chinese=中文, meeting=会议, building=大楼, a cup of=一杯, cup of=杯, do not=不, can not=不能, will not=不会
finish=完成, phone=手机, swim=游泳, rain=下雨, broken=坏了, understand=理解, each other=互相, what time=几点, shanghai=上海
would like to=想, would like=想要, a glass of=一杯, a bowl of=一碗, each=每个, help=帮助, town=城里, serve=提供, move=移动
sign=签, degrees=度, near=附近, ever=曾经, back=回, customer=客户, team=团队, project=项目, o'clock=点, nearest=最近的, minute=分钟, minutes=分钟, must=必须, should=应该, want to=想, going to=要, a lot of=很多, of course=当然, something=某事
table=桌子, box=盒子, brown=棕色, fox=狐狸, key=钥匙, field=领域, public=公共, online=在线, account=账户
january=一月, february=二月, march=三月, june=六月, july=七月, august=八月, september=九月, october=十月, november=十一月, december=十二月
`)
