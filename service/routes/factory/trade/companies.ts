import type { CompanyLookupResult } from '../../../../src/core/model/trade/trade'
import type { ApiRequest } from '../../../api'
import { mentions } from '../../../fields'

/** Some entries of the company register, for demonstration. */
const COMPANIES: CompanyLookupResult[] = [
  {
    name: '佛山市东升家具厂有限公司',
    legalPerson: '林东升',
    registeredCapital: '500万元',
    status: '存续',
    riskLevel: '低',
    creditCode: '91440605MA4X0001XA',
    establishDate: '2012-03-18',
    businessScope: '家具、木门、五金配件的制造与销售',
  },
  {
    name: '佛山市佳和门业有限公司',
    legalPerson: '陈佳和',
    registeredCapital: '300万元',
    status: '存续',
    riskLevel: '中',
    creditCode: '91440605MA4X0002X8',
    establishDate: '2016-09-01',
    businessScope: '木门、防盗门、门窗五金的制造、安装与销售',
  },
  {
    name: '中山市永昌木门厂',
    legalPerson: '谢永昌',
    registeredCapital: '80万元',
    status: '注销',
    riskLevel: '高',
    creditCode: '91442000MA4X0003X5',
    establishDate: '2009-06-25',
    businessScope: '木门加工',
  },
]

/** Example companies whose name or credit code contains the keyword. Refuses users without a factory. */
export const findCompanies = (request: ApiRequest) =>
  request.factoryId &&
  COMPANIES.filter(({ name, creditCode }) => mentions(request.query.keyword, name, creditCode))
