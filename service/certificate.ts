import { createHash, generateKeyPairSync, randomBytes, X509Certificate } from 'node:crypto'
import { mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import forge from 'node-forge'
import { cacheFolder } from './folders'

/** What clients need to trust the service. */
export interface Certificate {
  /** The certificate as a PEM file. */
  path: string
  /** Base64 SHA-256 digest of its public key. */
  spki: string
}

const DAY = 86_400_000

/** The certificate of this machine, made at the first use and shared by all later runs. */
export function loadCertificate() {
  const folder = join(cacheFolder(), 'certificate')
  const kept = readCertificate(folder)
  if (kept) return kept

  mkdirSync(join(folder, '..'), { recursive: true })
  const fresh = mkdtempSync(`${folder}-`)
  writeCertificate(fresh)
  // Several services may start at once: the first one's certificate counts for all.
  try {
    renameSync(fresh, folder)
  } catch {
    if (!readCertificate(folder)) {
      rmSync(folder, { recursive: true, force: true })
      renameSync(fresh, folder)
    }
    rmSync(fresh, { recursive: true, force: true })
  }
  const made = readCertificate(folder)
  if (!made) throw new Error(`The certificate in ${folder} can't be read`)
  return made
}

function readCertificate(folder: string) {
  const path = join(folder, 'certificate.pem')
  try {
    const cert = readFileSync(path, 'utf8')
    const key = readFileSync(join(folder, 'key.pem'), 'utf8')
    const parsed = new X509Certificate(cert)
    if (Date.parse(parsed.validTo) < Date.now() + 7 * DAY) return undefined
    const publicKey = parsed.publicKey.export({ type: 'spki', format: 'der' })
    const spki = createHash('sha256').update(publicKey).digest('base64')
    return { cert, key, path, spki }
  } catch {
    return undefined
  }
}

function writeCertificate(folder: string) {
  const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const key = privateKey.export({ type: 'pkcs1', format: 'pem' }).toString()
  const signer = forge.pki.privateKeyFromPem(key)

  const certificate = forge.pki.createCertificate()
  certificate.publicKey = forge.pki.setRsaPublicKey(signer.n, signer.e)
  certificate.serialNumber = `01${randomBytes(8).toString('hex')}`
  certificate.validity.notBefore = new Date(Date.now() - DAY)
  certificate.validity.notAfter = new Date(Date.now() + 820 * DAY)
  const name = [{ name: 'commonName', value: 'Local translation service' }]
  certificate.setSubject(name)
  certificate.setIssuer(name)
  certificate.setExtensions([
    { name: 'basicConstraints', cA: true },
    { name: 'keyUsage', keyCertSign: true, digitalSignature: true, keyEncipherment: true },
    { name: 'extKeyUsage', serverAuth: true },
    {
      name: 'subjectAltName',
      altNames: [
        { type: 2, value: 'localhost' },
        { type: 7, ip: '127.0.0.1' },
        { type: 7, ip: '::1' },
      ],
    },
  ])
  certificate.sign(signer, forge.md.sha256.create())

  writeFileSync(join(folder, 'key.pem'), key, { mode: 0o600 })
  writeFileSync(join(folder, 'certificate.pem'), forge.pki.certificateToPem(certificate))
}
