import type { Api } from '../../api'
import type { Secrets } from '../../secrets'
import { notAvailable } from '../notAvailable'
import { answerAdvances } from './pay/advances'
import { answerAnnouncements } from './office/announcements'
import { answerAttendance } from './people/attendance'
import { answerCash } from './books/cash'
import { answerCashBudgets } from './books/cashBudgets'
import { answerCashStatistics } from './books/cashStatistics'
import { answerBomTemplates } from './products/bomTemplates'
import { answerConsistency } from './books/consistency'
import { answerConsumption } from './products/consumption'
import { answerDashboard } from './office/dashboard'
import { answerDependency } from './products/dependency'
import { answerDispatch } from './work/dispatch'
import { answerEquipment } from './stock/equipment'
import { answerEstimates } from './products/estimate'
import { answerFinancialStatements } from './books/financialStatements'
import { answerIncomeSources } from './books/incomeSources'
import { answerFormerPay } from './pay/formerPay'
import { answerGroups } from './people/groups'
import { answerExits } from './people/exits'
import { answerLeave } from './people/leave'
import { answerSecondments } from './people/secondments'
import { answerMembership } from './people/joining'
import { answerMasterData } from './office/masterData'
import { answerOutput } from './work/output'
import { answerOverview } from './office/overview'
import { answerTeamBoard } from './office/teamBoard'
import { answerOtherIncome } from './pay/otherIncome'
import { answerOwnPay } from './pay/ownPay'
import { answerPastPay } from './pay/pastPay'
import { answerContracts } from './people/contracts'
import { answerReputation } from './people/reputation'
import { answerVouchers } from './books/vouchers'
import { answerWorkReports } from './people/workReports'
import { answerHandovers } from './work/handovers'
import { answerPay } from './pay/pay'
import { answerSetupHealth } from './pay/setupHealth'
import { answerAudit } from './office/audit'
import { answerProductionChain } from './work/productionChain'
import { answerProducts } from './products/products'
import { answerScrap } from './stock/scrap'
import { answerProgress } from './work/progress'
import { answerQuality } from './work/quality'
import { answerRecipes } from './products/recipes'
import { answerReports } from './reports'
import { answerRights } from './people/rights'
import { answerRoles } from './people/roles'
import { answerSettings } from './office/settings'
import { answerStaff } from './people/staff'
import { answerBatches } from './stock/batches'
import { answerInventory } from './stock/inventory'
import { answerMaterials } from './stock/materials'
import { answerWarehouses } from './stock/warehouses'
import { answerTeamWork } from './work/teamWork'
import { answerTickets } from './work/tickets'
import { answerTiers } from './pay/tiers'
import { answerTools } from './stock/tools'
import { answerTraceability } from './stock/traceability'
import { answerTrade } from './trade/trade'

/** Registers all endpoints for members of a factory. */
export function answerFactory(api: Api, secrets: Secrets) {
  answerMembership(api, secrets)
  const families = [
    answerSettings,
    answerRights,
    answerRoles,
    answerDashboard,
    answerTeamBoard,
    answerOverview,
    answerAnnouncements,
    answerStaff,
    answerSecondments,
    answerExits,
    answerGroups,
    answerProducts,
    answerRecipes,
    answerBomTemplates,
    answerEstimates,
    answerConsumption,
    answerMasterData,
    answerAudit,
    answerDependency,
    answerOutput,
    answerTeamWork,
    answerPay,
    answerOwnPay,
    answerSetupHealth,
    answerPastPay,
    answerOtherIncome,
    answerTiers,
    answerFormerPay,
    answerAdvances,
    answerAttendance,
    answerLeave,
    answerInventory,
    answerMaterials,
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
    answerHandovers,
    answerVouchers,
    answerFinancialStatements,
    answerIncomeSources,
    answerConsistency,
    answerCash,
    answerCashBudgets,
    answerCashStatistics,
    answerReports,
  ]
  for (const answer of families) answer(api)
  api.get('/factory/reports/cash-flow-forecast', notAvailable('现金流预测'))
  api.post('/vision/work-report-hint', notAvailable('拍照识别报工'))
}
