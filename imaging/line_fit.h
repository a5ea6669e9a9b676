// The line that lies closest to some points, by least squares.
#pragma once

class LineFit {
  public:
    void Add(double x, double y) {
        count_++;
        sumX_ += x;
        sumY_ += y;
        sumXX_ += x * x;
        sumXY_ += x * y;
    }
    int Count() const { return static_cast<int>(count_); }
    bool HasSlope() const { return Spread() > 0; }
    double Slope() const { return HasSlope() ? (count_ * sumXY_ - sumX_ * sumY_) / Spread() : 0; }
    double Offset() const { return OffsetFor(Slope()); }
    double OffsetFor(double slope) const { return (sumY_ - slope * sumX_) / count_; }
    // How much its slope counts beside those of other lines that run alike.
    double Weight() const { return Spread() / count_; }

  private:
    double Spread() const { return count_ * sumXX_ - sumX_ * sumX_; }

    double count_ = 0, sumX_ = 0, sumY_ = 0, sumXX_ = 0, sumXY_ = 0;
};
