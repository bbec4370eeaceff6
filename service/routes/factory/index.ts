import type { Api } from '../../api'
import { later } from '../later'
import { answerAnnouncements } from './announcements'
import { answerBomTemplates } from './bomTemplates'
import { answerConsumption } from './consumption'
import { answerDashboard } from './dashboard'
import { answerDependency } from './dependency'
import { answerDispatch } from './dispatch'
import { answerEquipment } from './equipment'
import { answerEstimates } from './estimate'
import { answerGroups } from './groups'
import { answerMembership } from './joining'
import { answerMasterData } from './masterData'
import { answerOutput } from './output'
import { answerOverview } from './overview'
import { answerOwnPay } from './ownPay'
import { answerPapers } from './papers'
import { answerPay } from './pay'
import { answerPayEquity } from './payEquity'
import { answerProducts } from './products'
import { answerQuality } from './quality'
import { answerRecipes } from './recipes'
import { answerRights } from './rights'
import { answerSettings } from './settings'
import { answerStaff } from './staff'
import { answerStock } from './stock'
import { answerTeamWork } from './teamWork'
import { answerTiers } from './tiers'
import { answerTools } from './tools'
import { answerTrade } from './trade'

/** Everything a factory asks for. */
export function answerFactory(api: Api) {
  const families = [
    answerMembership,
    answerSettings,
    answerRights,
    answerDashboard,
    answerOverview,
    answerAnnouncements,
    answerStaff,
    answerGroups,
    answerProducts,
    answerRecipes,
    answerBomTemplates,
    answerEstimates,
    answerConsumption,
    answerMasterData,
    answerPayEquity,
    answerDependency,
    answerOutput,
    answerTeamWork,
    answerPay,
    answerOwnPay,
    answerTiers,
    answerStock,
    answerTools,
    answerTrade,
    answerDispatch,
    answerQuality,
    answerEquipment,
    answerPapers,
  ]
  for (const answer of families) answer(api)
  api.get('/factory/progress/dashboard', later('产量看板'))
  api.get('/factory/reconcile', later('核验中心'))
  api.get('/factory/reports/cash-flow-forecast', later('现金流预测'))
  api.post('/vision/work-report-hint', later('拍照识别报工'))
}
