import type { Api } from '../../api'
import { later } from '../later'
import { answerAdvances } from './pay/advances'
import { answerAnnouncements } from './office/announcements'
import { answerAttendance } from './people/attendance'
import { answerBossBook } from './office/bossBook'
import { answerBomTemplates } from './goods/bomTemplates'
import { answerConsistency } from './office/consistency'
import { answerConsumption } from './stock/consumption'
import { answerDashboard } from './office/dashboard'
import { answerDependency } from './goods/dependency'
import { answerDispatch } from './work/dispatch'
import { answerEquipment } from './work/equipment'
import { answerEstimates } from './goods/estimate'
import { answerFinancialStatements } from './office/financialStatements'
import { answerIncomeSources } from './office/incomeSources'
import { answerGroups } from './people/groups'
import { answerLeave } from './people/leave'
import { answerMembership } from './people/joining'
import { answerMasterData } from './goods/masterData'
import { answerOutput } from './work/output'
import { answerOverview } from './office/overview'
import { answerOwnPay } from './pay/ownPay'
import { answerContracts } from './people/contracts'
import { answerReputation } from './people/reputation'
import { answerVouchers } from './office/vouchers'
import { answerWorkReports } from './people/workReports'
import { answerPapers } from './office/papers'
import { answerPay } from './pay/pay'
import { answerPayEquity } from './pay/payEquity'
import { answerProductionChain } from './goods/productionChain'
import { answerProducts } from './goods/products'
import { answerScrap } from './stock/scrap'
import { answerProgress } from './work/progress'
import { answerQuality } from './work/quality'
import { answerRecipes } from './goods/recipes'
import { answerReports } from './reports'
import { answerRights } from './people/rights'
import { answerSettings } from './base/settings'
import { answerStaff } from './people/staff'
import { answerBatches } from './stock/batches'
import { answerStock } from './stock/stock'
import { answerWarehouses } from './stock/warehouses'
import { answerTeamWork } from './work/teamWork'
import { answerTickets } from './work/tickets'
import { answerTiers } from './pay/tiers'
import { answerTools } from './stock/tools'
import { answerTraceability } from './stock/traceability'
import { answerTrade } from './trade/trade'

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
    answerAdvances,
    answerAttendance,
    answerLeave,
    answerStock,
    answerWarehouses,
    answerBatches,
    answerTools,
    answerTrade,
    answerDispatch,
    answerTickets,
    answerQuality,
    answerProgress,
    answerProductionChain,
    answerTraceability,
    answerScrap,
    answerEquipment,
    answerContracts,
    answerReputation,
    answerWorkReports,
    answerPapers,
    answerVouchers,
    answerFinancialStatements,
    answerIncomeSources,
    answerConsistency,
    answerBossBook,
    answerReports,
  ]
  for (const answer of families) answer(api)
  api.get('/factory/reports/cash-flow-forecast', later('现金流预测'))
  api.post('/vision/work-report-hint', later('拍照识别报工'))
}
