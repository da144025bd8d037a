import { Steering } from '../steering'

export interface HeadsetSettings {
  bluetooth: 'poweredOn' | 'poweredOff'
  /** Out of reach, or in the closed case, they are lost; back again they offer to be connected. */
  isInReach: boolean
  /** An earbud that is taken out is not connected. */
  left: boolean
  right: boolean
  leftBattery: number
  rightBattery: number
  caseBattery: number
  /** Whether the earbuds are in a call, which is where the interpretation takes place. */
  isInMeeting: boolean
  /** Something else has taken the microphones away. */
  isInterrupted: boolean
  name: string
  firmwareVersion: string
  caseSerialNumber: string
  /** What the headset tells of its own accord; each is told once, in this order. */
  events: { event: string; payload?: unknown }[]
  /** Operations that raise an error; "load" is the loading of the package. */
  failing: string[]
  /** Operations that never end. */
  hanging: string[]
  /** Milliseconds that an operation takes. */
  slow: Record<string, number>
}

export const steering = new Steering<HeadsetSettings>('headset', {
  bluetooth: 'poweredOn',
  isInReach: true,
  left: true,
  right: true,
  leftBattery: 85,
  rightBattery: 80,
  caseBattery: 60,
  isInMeeting: true,
  isInterrupted: false,
  name: 'Vessla Buds',
  firmwareVersion: '1.2.0',
  caseSerialNumber: 'VB24A0012345',
  events: [],
  failing: [],
  hanging: [],
  slow: { refresh: 100, connect: 200 },
})
