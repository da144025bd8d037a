import type { LocaleModule } from '../types'

export default {
  message: {
    simultaneousInterpretation: {
      previewSource: 'Hello, how are you today?',
      previewTarget: '你好，你今天怎么样？',
      language: 'Language:',
      audioSource: 'Audio Source:',
      model: 'Model:',
      modelName: 'Morvale Simultaneous model',
      start: 'Start',
      audioSourcePlaceholder: 'Select audio source',
      selectLangPlaceholder: 'Select Language',
      noMicDevice: 'No microphone detected',
      audioSourceAtLeastOne: 'At least one audio source is required',
      audioPermissionTip:
        'This source requires system permission. Please grant access in the dialog.',
      autoPauseTip: 'Auto-paused after 5 minutes of silence.',
      recordSaved: 'Record saved to "Records"',
      enterpriseDisabled: 'Immersive Translation is unavailable for enterprise accounts',
      audioSourceOptions: {
        mixed: 'Mixed',
        mic: 'Microphone',
        system: 'System Audio',
      },
      subtitleSetting: {
        title: 'Subtitle Settings',
        restoreDefault: 'Restore Default',
        bgColor: 'Background Color:',
        fontColor: 'Font Color:',
        fontFamily: 'Font:',
        fontSize: 'Font Size:',
        bgOpacity: 'Background Opacity:',
        fontStroke: 'Font Stroke:',
        displayMode: 'Display Mode:',
        mode: {
          bilingual: 'Bilingual',
          target: 'Translation',
          source: 'Source',
        },
        font: {
          system: 'System',
          misans: 'MiSans',
          alimama: 'DongFangDaKai',
          sourcehan: 'Source Han Serif',
        },
      },
      recorderFailure: {
        unavailable: 'Recording is unavailable: the audio capture module is missing',
        driverMissing: 'Recording system audio requires the virtual sound card',
        micDenied: 'Microphone access is denied. Allow it in your system’s privacy settings',
        inUse: 'Another task is using the sound',
        notStopped: 'Sound is still being captured. Quit the application to end it',
        failed: 'Recording failed to start',
        interrupted: 'Interpretation is interrupted',
      },
      floating: {
        end: 'End',
        play: 'Resume',
        pause: 'Pause',
        settings: 'Settings',
        lock: 'Lock',
        unlock: 'Unlock',
        minimize: 'Minimize',
      },
    },
  },
} satisfies LocaleModule
