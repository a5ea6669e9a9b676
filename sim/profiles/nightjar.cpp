// TK-28: a flatbed with a feeder that scans both sides. Over Still Image it is called as its section is: "TK-28n ...".
#include "sim/profiles.h"
#include "sim/profiles/corvane.h"

namespace sim {

class NightjarScanner final : public CorvaneScanner {
  public:
    explicit NightjarScanner(const std::string& name)
        : CorvaneScanner(name, {.vendor = "RUVUDAZ", .product = "TK-28", .revision = "0102"}) {}
};

static const Profile nightjar("nightjar", Profile::Make<NightjarScanner>);

}  // namespace sim
