/*
 * Gathers the endpoint registrations of the factory's areas, such as pay, stock, people and books,
 * behind the single function addFactoryRoutes. Each imported function gets the same Api object and
 * adds its own endpoints to it, so the result of a call lies in what the Api has registered
 * afterwards and not in a return value. One function also takes the secret checker and is called
 * by itself; the others can be called with the Api alone and run from a list. Two further paths
 * get a notAvailable handler directly. Everything runs once, from top to bottom, in the order
 * written.
 */
import type { Api } from '../../api'
import type { SecretChecker } from '../../secrets'
import { notAvailable } from '../notAvailable'
import { addAdvanceRoutes } from './pay/advances'
import { addAnnouncementRoutes } from './office/announcements'
import { addAttendanceRoutes } from './people/attendance'
import { addCashRoutes } from './books/cash'
import { addCashBudgetRoutes } from './books/cashBudgets'
import { addCashStatisticsRoutes } from './books/cashStatistics'
import { addBomTemplateRoutes } from './products/bomTemplates'
import { addConsistencyRoutes } from './books/consistency'
import { addConsumptionRoutes } from './products/consumption'
import { addDashboardRoutes } from './office/dashboard'
import { addDependencyRoutes } from './products/dependency'
import { addDispatchRoutes } from './work/dispatch'
import { addEquipmentRoutes } from './stock/equipment'
import { addEstimateRoutes } from './products/estimate'
import { addFinancialStatementRoutes } from './books/financialStatements'
import { addIncomeSourceRoutes } from './books/incomeSources'
import { addFormerPayRoutes } from './pay/formerPay'
import { addGroupRoutes } from './people/groups'
import { addExitRoutes } from './people/exits'
import { addLeaveRoutes } from './people/leave'
import { addSecondmentRoutes } from './people/secondments'
import { addMembershipRoutes } from './people/joining'
import { addMasterDataRoutes } from './office/masterData'
import { addOutputRoutes } from './work/output'
import { addSearchRoutes } from './office/search'
import { addIndustryRoutes } from './products/industries'
import { addTeamBoardRoutes } from './office/teamBoard'
import { addOtherIncomeRoutes } from './pay/otherIncome'
import { addOwnPayRoutes } from './pay/ownPay'
import { addPastPayRoutes } from './pay/pastPay'
import { addContractRoutes } from './people/contracts'
import { addReputationRoutes } from './people/reputation'
import { addVoucherRoutes } from './books/vouchers'
import { addWorkReportRoutes } from './people/workReports'
import { addHandoverRoutes } from './work/handovers'
import { addPayRoutes } from './pay/pay'
import { addSetupHealthRoutes } from './pay/setupHealth'
import { addAuditRoutes } from './office/audit'
import { addProductionChainRoutes } from './work/productionChain'
import { addProductRoutes } from './products/products'
import { addScrapRoutes } from './stock/scrap'
import { addProgressRoutes } from './work/progress'
import { addQualityRoutes } from './work/quality'
import { addRecipeRoutes } from './products/recipes'
import { addReportRoutes } from './reports'
import { addRightsRoutes } from './people/rights'
import { addRoleRoutes } from './people/roles'
import { addSettingsRoutes } from './office/settings'
import { addStaffRoutes } from './people/staff'
import { addBatchRoutes } from './stock/batches'
import { addInventoryRoutes } from './stock/inventory'
import { addMaterialRoutes } from './stock/materials'
import { addWarehouseRoutes } from './stock/warehouses'
import { addTeamWorkRoutes } from './work/teamWork'
import { addTicketRoutes } from './work/tickets'
import { addTierRoutes } from './pay/tiers'
import { addToolRoutes } from './stock/tools'
import { addTraceabilityRoutes } from './stock/traceability'
import { addTradeRoutes } from './trade/trade'

/** Registers all endpoints for members of a factory. */
export function addFactoryRoutes(api: Api, checker: SecretChecker) {
  // This function stands outside the list because it needs the checker as well. The loop below
  // passes a single argument, so a function with a second required parameter in the list would no
  // longer compile. Its endpoints are also the first that this function registers.
  addMembershipRoutes(api, checker)
  // An area gets its endpoints through this list: importing its function isn't enough, it must be
  // named here too. The entries are references without parentheses, since the calls happen in the
  // loop. Their order is the order of registration, so keep it in mind when a new path could
  // overlap with an existing one.
  const registrations = [
    addSettingsRoutes,
    addRightsRoutes,
    addRoleRoutes,
    addDashboardRoutes,
    addTeamBoardRoutes,
    addSearchRoutes,
    addIndustryRoutes,
    addAnnouncementRoutes,
    addStaffRoutes,
    addSecondmentRoutes,
    addExitRoutes,
    addGroupRoutes,
    addProductRoutes,
    addRecipeRoutes,
    addBomTemplateRoutes,
    addEstimateRoutes,
    addConsumptionRoutes,
    addMasterDataRoutes,
    addAuditRoutes,
    addDependencyRoutes,
    addOutputRoutes,
    addTeamWorkRoutes,
    addPayRoutes,
    addOwnPayRoutes,
    addSetupHealthRoutes,
    addPastPayRoutes,
    addOtherIncomeRoutes,
    addTierRoutes,
    addFormerPayRoutes,
    addAdvanceRoutes,
    addAttendanceRoutes,
    addLeaveRoutes,
    addInventoryRoutes,
    addMaterialRoutes,
    addWarehouseRoutes,
    addBatchRoutes,
    addToolRoutes,
    addTradeRoutes,
    addDispatchRoutes,
    addTicketRoutes,
    addQualityRoutes,
    addProgressRoutes,
    addProductionChainRoutes,
    addTraceabilityRoutes,
    addScrapRoutes,
    addEquipmentRoutes,
    addContractRoutes,
    addReputationRoutes,
    addWorkReportRoutes,
    addHandoverRoutes,
    addVoucherRoutes,
    addFinancialStatementRoutes,
    addIncomeSourceRoutes,
    addConsistencyRoutes,
    addCashRoutes,
    addCashBudgetRoutes,
    addCashStatisticsRoutes,
    addReportRoutes,
  ]
  // The calls aren't awaited, so an entry has to finish registering before it returns. If one
  // throws, the loop ends there, and neither the later entries nor the two endpoints below are
  // registered.
  for (const addRoutes of registrations) addRoutes(api)
  // notAvailable runs now, with the label for a cash flow forecast, and what it returns is the
  // handler for later requests. The path is therefore a registered one.
  api.get('/factory/reports/cash-flow-forecast', notAvailable('现金流预测'))
  // The label stands for reporting work by photo. The path doesn't begin with /factory, but it is
  // registered here with the rest.
  api.post('/vision/work-report-hint', notAvailable('拍照识别报工'))
}
