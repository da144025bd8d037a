import { generateKeyPairSync, randomUUID } from 'node:crypto'
import forge from 'node-forge'
import { Refusal } from '../reply'

const TICKET_VALIDITY = 5 * 60_000

interface Phone {
  ccode: string
  phone: string
}

/** Passwords travel enciphered under a public key, beside a ticket that counts once. */
export class PasswordTickets {
  private keys?: { pukey: string; privateKey: forge.pki.rsa.PrivateKey }
  private readonly tickets = new Map<string, { target?: Phone; expires: number }>()

  /** `target` is the phone whose code was checked before. */
  issue(target?: Phone) {
    const rcode = randomUUID().replaceAll('-', '')
    this.tickets.set(rcode, { target, expires: Date.now() + TICKET_VALIDITY })
    return { pukey: this.keyPair().pukey, rcode }
  }

  /** What the ticket was issued for; refuses an unknown, used or old ticket with `code`. */
  redeem(rcode: string, code: string) {
    const ticket = this.tickets.get(rcode)
    this.tickets.delete(rcode)
    if (!ticket || ticket.expires < Date.now()) throw new Refusal(code, 'The rcode is not valid')
    return ticket.target
  }

  decipher(password: string, code: string) {
    try {
      const bytes = this.keyPair().privateKey.decrypt(forge.util.decode64(password))
      return forge.util.decodeUtf8(bytes)
    } catch {
      throw new Refusal(code, 'The password can not be deciphered')
    }
  }

  // Node refuses to decipher this padding, so the private key is node-forge's.
  private keyPair() {
    if (!this.keys) {
      const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
      const pem = privateKey.export({ type: 'pkcs1', format: 'pem' }).toString()
      this.keys = {
        pukey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
        privateKey: forge.pki.privateKeyFromPem(pem),
      }
    }
    return this.keys
  }
}
