import type { Answer } from '../http'

/** A small page that says the same in both languages. */
export function page(status: number, chinese: string, english: string, note = ''): Answer {
  const body = `<!doctype html>
<html lang="zh-CN">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${chinese} · ${english}</title>
<style>
  body { margin: 0; min-height: 100vh; display: grid; place-content: center; background: #f4f7fb;
    color: #1d2129; font: 14px/1.6 system-ui, "PingFang SC", "Microsoft YaHei", sans-serif; }
  main { width: min(560px, 80vw); padding: 32px; border-radius: 12px; background: #fff; }
  h1 { margin: 0; font-size: 20px; } h2 { margin: 0; font-size: 16px; color: #4e5969; }
  p { color: #4e5969; }
</style>
<main>
  <h1>${chinese}</h1>
  <h2 lang="en">${english}</h2>
  ${note}
</main>
`
  return { status, headers: { 'Content-Type': 'text/html; charset=utf-8' }, body }
}
