import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { type Browser, type BrowserContext, chromium } from 'playwright-core'
import { build, preview } from 'vite'
import { findChromium } from '../host/program'
import { startService } from '../service/server'

/** What the foundation's test page offers to `page.evaluate`. */
export interface Foundation {
  user: {
    isLoggedIn: boolean
    isInitialized: boolean
    loading: boolean
    session: string | null
    accountType: string
    userInfo: { userid: string; nickname?: string } | null
    enterpriseInfo: { role: string } | null
    initState(): Promise<void>
    logout(): void
    switchAccountType(type?: string): void
    fetchEnterpriseInfoReal(): Promise<unknown>
    getLoginVerifyCode: Action<{ msgid: string }>
    getRegisterVerifyCode: Action<{ msgid: string }>
    verifyCodeLogin: Action
    passwordLogin: Action
    register: Action
  }
  router: { currentRoute: { value: { path: string } }; push(path: string): Promise<unknown> }
  request(options: object): Promise<Reply>
  requestWithAbort(options: object): { promise: Promise<Reply>; abortController: AbortController }
  safeCopy(text: string): Promise<void>
  toast: { success(text: string, options?: { duration: number }): void; closeAll(): void }
  reactive<T extends object>(state: T): T
  bindCrossWindowSync(options: object): () => void
  renderMarkdown(text: string, before?: object[]): object[]
}

type Reply = { code: string; data: unknown }
type Action<Result = void> = (
  params: object,
  callbacks?: { onSuccess?(result: Result): void; onError?(error: { code?: string }): void },
) => Promise<string>

/** The foundation in a browser without a shell, beside a real local service. */
export async function openFoundation() {
  const root = fileURLToPath(new URL('../src/screens/foundation/testing', import.meta.url))
  const outDir = mkdtempSync(join(tmpdir(), 'foundation-'))
  const configFile = fileURLToPath(new URL('../vite.config.ts', import.meta.url))
  const rolldownOptions = { input: join(root, 'index.html') }
  await build({
    configFile,
    root,
    logLevel: 'error',
    build: { outDir, emptyOutDir: true, rolldownOptions },
  })
  const [service, site] = await Promise.all([
    startService({ port: 0 }),
    preview({ configFile: false, root, build: { outDir }, preview: { port: 0 } }),
  ])
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: [
      `--ignore-certificate-errors-spki-list=${service.certificate.spki}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
  })
  return {
    service,
    control: service.control,
    /** A fresh installation: its own storage, shared by all its windows. */
    install: (options?: { desktop: boolean }) => install(browser, site, service, options),
    async close() {
      await browser.close()
      await site.close()
      await service.close()
      rmSync(outDir, { recursive: true, force: true })
    },
  }
}

type Site = Awaited<ReturnType<typeof preview>>
type Service = Awaited<ReturnType<typeof startService>>

async function install(
  browser: Browser,
  site: Site,
  service: Service,
  { desktop } = { desktop: true },
) {
  const context = await browser.newContext({ locale: 'zh-CN' })
  await context.addInitScript(`globalThis.localServiceHost = '127.0.0.1:${service.port}'`)
  if (desktop) await context.addInitScript(standInShell)
  const url = site.resolvedUrls?.local[0] ?? ''
  return { context, openWindow: () => openWindow(context, url), close: () => context.close() }
}

async function openWindow(context: BrowserContext, url: string) {
  const page = await context.newPage()
  await page.goto(url)
  await page.waitForFunction(() => 'foundation' in globalThis)
  return page
}

/** Answers like a shell that knows nothing yet, and notes what it is told. */
function standInShell() {
  const told: string[] = []
  const operation = (name: string): unknown =>
    new Proxy(() => {}, {
      get: (_, key) => (key === 'then' ? undefined : operation(`${name}.${String(key)}`)),
      apply: () => {
        told.push(name)
        return Promise.resolve(null)
      },
    })
  Object.assign(globalThis, { told, desktopBridge: operation('bridge') })
}
