// 資料匯出程式：最後一個值就是試算表的內容，每一列是一個陣列。
// rows   報表的每一筆資料，例如 rows[0].ctmno
// values 報表的其他資料，例如 values.title、values.criteria
const names = rows.length ? Object.keys(rows[0]) : [];

[[values.title], [values.criteria], names, ...rows.map(row => names.map(name => row[name]))];
