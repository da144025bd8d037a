import aiSimultaneousInterpretation from './aiSimultaneousInterpretation'
import auth from './auth'
import common from './common'
import dataCenter from './dataCenter'
import docTranslate from './docTranslate'
import downloadCenter from './downloadCenter'
import enterpriseService from './enterpriseService'
import formatConvert from './formatConvert'
import helpCenter from './helpCenter'
import screenshot from './screenshot'
import simultaneousInterpretation from './simultaneousInterpretation'
import tazu from './tazu'
import terminologyDatabase from './terminologyDatabase'
import textTranslate from './textTranslate'
import userCenter from './userCenter'

export default [
  common,
  auth,
  downloadCenter,
  userCenter,
  helpCenter,
  textTranslate,
  docTranslate,
  dataCenter,
  terminologyDatabase,
  formatConvert,
  enterpriseService,
  simultaneousInterpretation,
  aiSimultaneousInterpretation,
  screenshot,
  tazu,
]
