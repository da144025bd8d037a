/*
 * Exercises the business API over one running service that the tests share, with requests sent
 * through the test client. `control.accounts.signIn` supplies sessions without the phone code
 * steps, and `control.business` shows what the service has kept. Because the service is shared,
 * what one test stores is still there for the next.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '../server'
import { testClient } from '../test-client'

let service: Service
let client: ReturnType<typeof testClient>

beforeAll(async () => {
  // Port 0 asks the system for any free port, so the origin is known only once the service runs.
  service = await startService({ port: 0 })
  client = testClient(service)
})
afterAll(() => service.close())

const enterprise = { 'x-workspace-type': 'enterprise' }

it('tells each seeded account its membership', async () => {
  const info = async (phone: string) => {
    const login = service.control.accounts.signIn(phone)
    return client.business('/business/v1/enterprise/info', {}, login, enterprise)
  }
  expect((await info('13800000001')).code).toBe('800001')
  // The two members are 13800000002 and 13800000003; the account under review is not counted.
  expect((await info('13800000002')).data).toMatchObject({ role: 'ADMIN', memberCount: 2 })
  expect((await info('13800000003')).data).toMatchObject({ role: 'MEMBER' })
  expect((await info('13800000004')).code).toBe('800002')
  // Without a login the call is refused before the handler runs, so the missing workspace header
  // doesn't lead to 010001.
  expect((await client.business('/business/v1/enterprise/info')).code).toBe('999997')
})

it('keeps feedback with pictures byte for byte', async () => {
  // Bytes such as 0x89 and 255 are not valid UTF-8 at these places, so reading the body as text
  // would change the picture.
  const picture = Buffer.from([0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 0, 13, 10, 45, 45, 255])
  const form = new FormData()
  form.append('type', '功能问题')
  form.append('content', '第一行\n第二行')
  form.append('contact', '')
  form.append('files', new Blob([picture], { type: 'image/png' }), '截图.png')
  expect((await client.business('/business/v1/support/webFeedback', form)).code).toBe('000000')

  // The line break comes back as `\r\n` because multipart encoding normalises it in text fields;
  // file contents are left as they are.
  expect(service.control.business.userFeedback()).toEqual([
    {
      type: '功能问题',
      content: '第一行\r\n第二行',
      contact: '',
      pictures: [{ name: '截图.png', type: 'image/png', content: picture }],
    },
  ])
})

it('lets a login token open one page of its own', async () => {
  const login = service.control.accounts.signIn('13800000001')
  const { data } = await client.business('/business/v1/createLoginToken', {}, login)
  const visit = (location: string) =>
    client.send(
      `/AccountService/v1/loginRedirect/saasToken?token=${data}&location=${encodeURIComponent(location)}`,
    )
  const location = `${service.origin}/web/subtitles`
  expect((await visit(location)).headers.location).toBe(location)
  // The first visit removed the token, so the same address is now refused.
  expect((await visit(location)).status).toBe(403)
})

it('keeps termbases of users and enterprises apart, with the rules of each kind', async () => {
  const login = service.control.accounts.signIn('13800000002')
  const call = async (
    name: string,
    data: object,
    workspace = enterprise as Record<string, string>,
  ) => client.business(`/business/v1/doc/${name}`, data, login, workspace)
  // Without an argument `call` falls back to the enterprise workspace, whereas `{}` sends no
  // workspace header and so asks for the user's own bases.
  const bases = async (workspace?: Record<string, string>) =>
    (await call('queryHotwordBases', { pageNumber: 1, pageSize: 40 }, workspace)).data as {
      baseId: string
      name: string
      operationManaged: boolean
    }[]

  const added = { name: '新术语库', source: 'cmn-Hans-CN', target: 'en-US' }
  expect((await call('addHotwordBase', added)).code).toBe('000000')
  expect((await call('addHotwordBase', added)).code).toBe('610016')
  // Relies on the newest base coming first; the rest must include a managed one for the refusal
  // tested below.
  const [newest, ...older] = await bases()
  expect(newest?.name).toBe('新术语库')
  expect(await bases({})).toEqual([])

  const baseId = newest?.baseId ?? ''
  const term = { baseId, srcText: '你好', targetText: 'hello' }
  const { data } = await call('addHotwordContent', term)
  const { contentId } = data as { contentId: string }
  // A source text may stand only once in a termbase, so the same term is refused the second time.
  expect((await call('addHotwordContent', term)).code).toBe('610013')
  const changed = { ...term, contentId, targetText: 'hi' }
  expect((await call('updateHotwordContent', changed)).code).toBe('000000')
  // The keyword is in capitals to show that the search for "hi" ignores case.
  expect((await call('exportHotwordBase', { baseId, keyword: 'HI' })).data).toEqual([
    { contentId, srcText: '你好', targetText: 'hi' },
  ])

  const managed = older.find(one => one.operationManaged)?.baseId
  const refused = await call('addHotwordContent', { ...term, baseId: managed })
  expect(refused.code).toBe('500004')
  expect((await call('batchDeleteHotwordBases', { baseIds: [baseId] })).code).toBe('000000')
  expect((await call('queryHotwordBase', { baseId })).code).toBe('101003')
})
